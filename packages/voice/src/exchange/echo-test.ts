import type { PreflightReport, PreflightTest } from "../devices/surface";
import { type Connection, openConnection } from "./connection";
import { EventSource } from "./emitter";
import { ExchangeLine } from "./exchange-line";
import type { ExchangeMessage } from "./protocol";

const LOSS_LIMIT = 0.01;
const JITTER_LIMIT_S = 0.03;

type Events = { completed: (report: PreflightReport) => void; failed: (cause: unknown) => void };

/** Sends sound to the exchange and back for a few seconds and measures what arrives. */
export class EchoTest extends EventSource<Events> implements PreflightTest {
  private readonly leg = crypto.randomUUID();
  private readonly line: ExchangeLine;
  private input: MediaStream | undefined;
  private connection: Connection | undefined;
  private isStopped = false;

  constructor(address: string, token: string) {
    super();
    this.line = new ExchangeLine(address, token, {
      legs: () => [],
      onMessage: (message) => void this.receive(message).catch((error: unknown) => this.fail(error)),
      onBroken: () => undefined,
      onLost: (error) => this.fail(error),
    });
    this.call().catch((error: unknown) => this.fail(error));
  }

  private async call(): Promise<void> {
    this.input = await navigator.mediaDevices.getUserMedia({ audio: true });
    this.connection = await openConnection(this.input);
    // The test was stopped before its call existed.
    if (this.isStopped) return this.stop();
    this.line.send({ type: "echo", leg: this.leg, offer: this.connection.offer });
  }

  private async receive(message: ExchangeMessage): Promise<void> {
    if (message.type === "answer") await this.connection?.complete(message.answer);
    if (message.type !== "ended" || !this.connection) return;
    const report = judge(await this.connection.stats());
    this.stop();
    this.emit("completed", report);
  }

  private fail(error: unknown): void {
    this.stop();
    this.emit("failed", error);
  }

  stop(): void {
    this.isStopped = true;
    this.line.close();
    this.connection?.close();
    for (const track of this.input?.getTracks() ?? []) track.stop();
  }
}

function judge(stats: RTCStatsReport): PreflightReport {
  const inbound = [...(stats as unknown as Map<string, RTCInboundRtpStreamStats>).values()].find(
    ({ type }) => type === "inbound-rtp",
  );
  const { packetsLost = 0, packetsReceived = 0, jitter = 0 } = inbound ?? {};
  const warnings = [
    packetsReceived === 0 && "no-audio",
    packetsLost > packetsReceived * LOSS_LIMIT && "high-packet-loss",
    jitter > JITTER_LIMIT_S && "high-jitter",
  ].filter((name) => name !== false);
  return { callQuality: warnings.length === 0 ? "excellent" : "degraded", warnings };
}
