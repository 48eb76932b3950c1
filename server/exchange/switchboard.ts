import { type DeviceMessage, EXCHANGE_CODES } from "@velto/voice/exchange/protocol";
import type { ExchangeCommand, TerminalStatus } from "@velto/voice/exchange/reports";
import { type Backend, Refused } from "./backend";
import { Conference, type Participant } from "./conference";
import { type ConnectedLeg, makeLegs } from "./legs";
import type { Line, LineEvents } from "./line";
import { dialTestNumber, type FarEnd, type FarEvents } from "./network";
import { type Party, trunk } from "./party";
import { behaviourOf, person } from "./person";
import { message } from "./playback";
import { makeRings } from "./rings";
import { Room } from "./room";
import { decodeWav } from "./sound/wav";
import { FRAME_MS, type Frame } from "./sound/frame";
import { voicemailBox } from "./voicemail";

const RING_MS = 25_000;
const ECHO_MS = 5000;
const MESSAGE_MS = 6000;

const REASONS: Partial<Record<TerminalStatus, string>> = { busy: "Busy", no_answer: "No Answer" };

type Message<Type extends DeviceMessage["type"]> = Extract<DeviceMessage, { type: Type }>;
type Command<Type extends ExchangeCommand["type"]> = Extract<ExchangeCommand, { type: Type }>;
/** The backend's commands about calls; orders are handled by the ledger. */
export type CallCommand = Exclude<ExchangeCommand, { type: "order" | "findOrder" | "giveBack" }>;

interface Arrival {
  readonly from: string;
  readonly to: string;
  readonly caller: Party;
  readonly onAnswer: (about?: { answeredBy: "machine_start" }) => void;
  /** Nobody answers: how long the greeting is that the caller hears now. */
  readonly onGreeting?: (ms: number) => void;
  readonly onEnd: () => void;
  /** The caller goes to the recording at once, without ringing. */
  readonly voicemail?: boolean;
}

/** Connects devices and telephones, and carries out the backend's commands. */
export class Switchboard implements LineEvents {
  private readonly conferences = new Map<string, Conference>();
  /** Rooms whose member has left while a message still plays there. */
  private readonly looseRooms = new Set<Room>();
  private readonly legs = makeLegs();
  private readonly rings = makeRings();
  private readonly backend: Backend;

  constructor(backend: Backend) {
    this.backend = backend;
  }

  /** Moves every call on by one frame. Returns false when there is no call. */
  tick(): boolean {
    for (const { room } of this.conferences.values()) room.tick();
    for (const room of this.looseRooms) room.tick();
    return this.conferences.size + this.looseRooms.size > 0;
  }

  endAll(): void {
    for (const conference of this.conferences.values()) conference.end("completed");
  }

  // Requests of devices

  readonly onLost = (line: Line): void => {
    this.rings.unregister(line);
    this.legs.lose(line);
  };

  readonly onMessage = (line: Line, asked: DeviceMessage): void => {
    switch (asked.type) {
      case "hello":
        return line.send({ type: "welcome", legs: this.legs.resume(line, asked.legs) });
      case "register":
        return this.rings.register(line);
      case "connect":
        return void this.place(line, asked);
      case "join":
        return void this.join(line, asked);
      case "echo":
        return void this.echo(line, asked);
      case "reject":
        return this.rings.decline(asked.connectToken, line);
      case "hangUp":
        return this.hangUp(line, asked.leg);
      case "mute":
        return this.mute(line, asked);
      case "digits":
      case "token":
        // The exchange has no use for keypad tones; tokens are handled by the line.
        return undefined;
      default:
        return asked satisfies never;
    }
  };

  private async place(line: Line, { leg: id, offer, to, voiceCallId }: Message<"connect">): Promise<void> {
    const { membershipId } = line;
    try {
      const started = this.backend.ask("callStarted", { voiceCallId, membershipId, to, at: Date.now() });
      const [dialled, leg] = await Promise.all([started, this.legs.open(line, id, offer, started)]);
      if (!leg) {
        return this.backend.tell("callEnded", { voiceCallId, terminalStatus: "canceled", at: Date.now() });
      }
      const conference = this.begin(voiceCallId, "caller", dialled.isRecorded);
      this.seat(conference, "caller", leg, "canceled");
      conference.playRingback();
      line.send({ type: "ringing", leg: id });
      await this.dial(conference, "callee", dialled, () => leg.line?.send({ type: "accepted", leg: id }));
    } catch (error) {
      const refusal = error instanceof Error ? error.message : "The call was refused.";
      line.send({ type: "ended", leg: id, error: { code: EXCHANGE_CODES.refused, message: refusal } });
      this.hangUp(line, id);
      // The backend may have stored the call all the same, which would then ring for ever.
      const ended = { voiceCallId, membershipId, terminalStatus: "failed" as const, at: Date.now() };
      if (!(error instanceof Refused)) this.backend.tell("callEnded", ended);
    }
  }

  /** Devices choose the ids of their calls, so another member's call may have the same id. */
  private hangUp(line: Line, id: string): void {
    const leg = this.legs.of(line, id);
    if (!leg) return;
    this.legs.end(id);
    leg.onGone();
  }

  private async join(line: Line, { leg: id, offer, connectToken }: Message<"join">): Promise<void> {
    const ring = this.rings.take(connectToken, line);
    const leg = ring && (await this.legs.open(line, id, offer));
    if (!leg) {
      ring?.onUnanswered("declined");
      const gone = { code: EXCHANGE_CODES.refused, message: "The call is no longer ringing." };
      return line.send({ type: "ended", leg: id, error: gone });
    }
    ring.onTaken(leg);
    line.send({ type: "accepted", leg: id });
  }

  private async echo(line: Line, { leg: id, offer }: Message<"echo">): Promise<void> {
    const leg = await this.legs.open(line, id, offer);
    if (!leg) return;
    const room = new Room();
    const waiting: Frame[] = [];
    room.add(leg.sound);
    room.add({ speak: () => waiting.shift(), hear: (frame) => void waiting.push(frame) });
    this.looseRooms.add(room);
    const end = () => {
      this.looseRooms.delete(room);
      this.legs.end(id);
    };
    const over = setTimeout(end, ECHO_MS);
    leg.onGone = () => {
      clearTimeout(over);
      end();
    };
    line.send({ type: "accepted", leg: id });
  }

  private mute(line: Line, { leg: id, muted }: Message<"mute">): void {
    const leg = this.legs.of(line, id);
    for (const conference of this.conferences.values()) {
      const label = leg?.sound && conference.labelOf(leg.sound);
      if (label) conference.report(label, { muted });
    }
  }

  // Commands of the backend

  async run(command: CallCommand): Promise<void> {
    if (command.type === "callIn") return this.callIn(command);
    const conference = this.conferences.get(command.voiceCallId);
    if (!conference) throw new Error("This call has ended.");
    switch (command.type) {
      case "invite":
        return this.invite(conference, command);
      case "hold":
        return conference.hold(command.label, command.held);
      case "leaveMessage":
        return this.leaveMessage(conference, await fetchSound(command.url));
      case "hangUp":
        return conference.end("completed");
      default:
        return command satisfies never;
    }
  }

  private async invite(conference: Conference, { label, target, from }: Command<"invite">): Promise<void> {
    if ("phoneNumber" in target) {
      return this.dial(conference, label, { from, to: target.phoneNumber }).catch((error: unknown) => {
        // A participant who never joins would keep the call open after all others have left.
        conference.leave(label, "failed");
        throw error;
      });
    }
    const unanswered = (why: "declined" | "ignored") =>
      conference.leave(label, "no_answer", why === "declined" ? "Declined" : REASONS.no_answer);
    this.ringMember(conference, label, target.membershipId, { from, to: from }, unanswered);
  }

  /** The member leaves the call at once, while the other party still hears the message. */
  private leaveMessage(conference: Conference, frames: readonly Frame[]): void {
    const callee = conference.take("callee");
    conference.end("voicemail");
    if (!callee?.party) return;
    const room = new Room();
    const end = () => {
      this.looseRooms.delete(room);
      callee.hangUp();
    };
    room.add(callee.party);
    room.add(message(frames, end));
    this.looseRooms.add(room);
  }

  private async callIn({ from, to, voicemail }: Command<"callIn">): Promise<void> {
    const caller = person(from);
    let line: FarEnd | null = null;
    // A caller who hears a greeting speaks after it.
    const onGreeting = (ms: number) => void setTimeout(() => line?.hangUp(), ms + MESSAGE_MS + RING_MS / 5);
    const nothing = () => undefined;
    line = await this.receive({ from, to, caller, voicemail, onAnswer: nothing, onGreeting, onEnd: nothing });
    if (!line) throw new Error("Nobody has this number.");
    // A test number that hangs up soon when it is called doesn't wait long as a caller either.
    const { hangsUpAfterMs } = behaviourOf(from);
    if (hangsUpAfterMs) setTimeout(() => line?.hangUp(), hangsUpAfterMs);
  }

  // Calls

  private begin(id: string, owner: "caller" | "callee", isRecorded: boolean): Conference {
    const conference: Conference = new Conference({
      id,
      owner,
      isRecorded,
      backend: this.backend,
      onEnd: () => this.conferences.delete(id),
    });
    this.conferences.set(id, conference);
    return conference;
  }

  /** Puts a member's device on the call. */
  private seat(conference: Conference, label: string, leg: ConnectedLeg, status: TerminalStatus): void {
    leg.onGone = () => conference.leave(label, status);
    conference.expect(label, { hangUp: () => this.legs.end(leg.id), isMember: true });
    conference.join(label, leg.sound);
  }

  private async dial(
    conference: Conference,
    label: string,
    { from, to }: { from: string; to: string },
    onAnswered?: () => void,
  ): Promise<void> {
    let far: FarEnd | null = null;
    const participant: Participant = { hangUp: () => far?.hangUp() };
    conference.expect(label, participant);
    const events: FarEvents = {
      onAnswer: (party, about) => {
        participant.refusesHold = about?.refusesHold ?? false;
        conference.join(label, party, about?.answeredBy);
        onAnswered?.();
      },
      onEnd: (status) => conference.leave(label, status, REASONS[status]),
    };
    const [there, here] = trunk();
    far = await this.receive({
      from,
      to,
      caller: there,
      onAnswer: (about) => events.onAnswer(here, about),
      onEnd: () => events.onEnd("no_answer"),
    });
    far ??= dialTestNumber(to, events);
    // The caller may have hung up while the number was looked up.
    if (!conference.has(label)) far.hangUp();
  }

  /** Returns nothing for a number that isn't ours. */
  private async receive({ from, to, caller, voicemail, onAnswer, onGreeting, onEnd }: Arrival): Promise<FarEnd | null> {
    const arrived = await this.backend.ask("callArrived", { from, to, at: Date.now() });
    if (!arrived) return null;
    const conference = this.begin(arrived.voiceCallId, "callee", arrived.isRecorded);
    conference.expect("caller", { hangUp: onEnd });
    conference.join("caller", caller);
    const unanswered = () => {
      onAnswer({ answeredBy: "machine_start" });
      void this.takeMessage(conference, arrived.greetingUrl, onGreeting);
    };
    if (voicemail) unanswered();
    else this.ringMember(conference, "callee", arrived.membershipId, { from, to }, unanswered, onAnswer);
    return { hangUp: () => conference.leave("caller", "missed") };
  }

  private ringMember(
    conference: Conference,
    label: string,
    membershipId: string,
    numbers: { from: string; to: string },
    onUnanswered: (why: "declined" | "ignored") => void,
    onAnswered?: () => void,
  ): void {
    let stop = () => undefined as void;
    conference.expect(label, { hangUp: () => stop(), isMember: true });
    stop = this.rings.start(
      {
        ...numbers,
        membershipId,
        voiceCallId: conference.id,
        onUnanswered,
        onTaken: (leg) => {
          if (!conference.has(label)) return this.legs.end(leg.id);
          this.seat(conference, label, leg, "completed");
          onAnswered?.();
        },
      },
      RING_MS,
    );
  }

  private async takeMessage(
    conference: Conference,
    greetingUrl: string | null,
    onGreeting?: (ms: number) => void,
  ): Promise<void> {
    conference.take("callee");
    this.backend.tell("voicemailStarted", { voiceCallId: conference.id, at: Date.now() });
    const greeting = greetingUrl ? await fetchSound(greetingUrl).catch(() => []) : [];
    onGreeting?.(greeting.length * FRAME_MS);
    const box = voicemailBox(greeting, () => conference.end("voicemail"));
    conference.takeMessage(box);
  }
}

async function fetchSound(url: string): Promise<Frame[]> {
  const response = await fetch(url, { signal: AbortSignal.timeout(10_000) });
  if (!response.ok) throw new Error("The recording can't be fetched.");
  return decodeWav(Buffer.from(await response.arrayBuffer()));
}
