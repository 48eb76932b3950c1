import type { ExchangeReports, ReportName } from "@velto/voice/exchange/reports";

const PATIENCE_MS = 10_000;
const RETRY_MS = 1000;
/** How often one report is tried that the backend receives and fails to handle: all later reports wait for it. */
const MOST_FAILURES = 60;

type Ask<Name extends ReportName> = ExchangeReports[Name]["ask"];
type Answer<Name extends ReportName> = ExchangeReports[Name]["answer"];

export interface Backend {
  /** Fails with the backend's own sentence as `Refused`, or with another error when the backend can't be reached. */
  ask<Name extends ReportName>(name: Name, ask: Ask<Name>): Promise<Answer<Name>>;
  /** Sends the report in its order, as soon as the backend can be reached. */
  tell<Name extends ReportName>(name: Name, ask: Ask<Name>): void;
  /** Stores a finished recording, in the same order as the reports. */
  keep(recording: { voiceCallId: string; kind: "recording" | "voicemail"; sound: Buffer; startedAt?: number }): void;
  /** Completes when every report has arrived or was given up. */
  settled(): Promise<void>;
}

/**
 * The backend has received the report and refuses it. After any other failure it is unknown whether the report arrived.
 */
export class Refused extends Error {}
/** The backend answers, but fails with an error of its own. A full disk doesn't count as one. */
class Failed extends Error {}

export function connectBackend(url: string, key: string, isStopping: () => boolean): Backend {
  const post = async (path: string, contentType: string, body: string | Buffer<ArrayBuffer>): Promise<unknown> => {
    const response = await fetch(`${url}/exchange/${path}`, {
      method: "POST",
      headers: { authorization: `Bearer ${key}`, "content-type": contentType },
      body,
      signal: AbortSignal.timeout(PATIENCE_MS),
    });
    if (response.ok) return response.json();
    const { error } = (await response.json().catch(() => ({}))) as { error?: string };
    // The backend would refuse the same report again.
    if (response.status < 500) throw new Refused(error ?? "The backend refused.");
    const message = `The backend answered with status ${response.status}.`;
    throw response.status === 500 ? new Failed(message) : new Error(message);
  };

  let last = Promise.resolve();
  /** Calls go on while the backend is away; once it is back, the reports bring its records up to date. */
  const inOrder = (work: () => Promise<unknown>) => {
    last = last.then(async () => {
      for (let failures = 0; ;) {
        try {
          await work();
          return;
        } catch (error) {
          if (error instanceof Refused) return console.error("A call's report was refused:", error.message);
          if (isStopping()) return;
          if (error instanceof Failed && ++failures === MOST_FAILURES)
            return console.error("A call's report was given up:", error.message);
          await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
        }
      }
    });
  };

  return {
    ask: async (name, ask) => (await post(name, "application/json", JSON.stringify(ask))) as never,
    tell: (name, ask) => inOrder(() => post(name, "application/json", JSON.stringify(ask))),
    keep: ({ voiceCallId, kind, sound, startedAt }) => {
      const began = startedAt !== undefined && { startedAt: String(startedAt) };
      const query = new URLSearchParams({ voiceCallId, kind, id: crypto.randomUUID(), ...began }).toString();
      inOrder(() => post(`recordingReady?${query}`, "audio/wav", sound as Buffer<ArrayBuffer>));
    },
    settled: () => last,
  };
}
