import type { ExchangeReports, ParticipantLabel, TerminalStatus } from "@velto/voice/exchange/reports";
import type { Backend } from "./backend";
import type { Party } from "./party";
import { signal } from "./playback";
import { recorder, type Recorder } from "./recorder";
import { Room } from "./room";
import { FRAME_MS, type Frame } from "./sound/frame";
import { RINGBACK, ringbackTone } from "./sound/tone";
import { watchSpeech } from "./speech";
import type { VoicemailBox } from "./voicemail";

const BEEP_MS = 400;

type ParticipantChange = Omit<ExchangeReports["participantChanged"]["ask"], "voiceCallId" | "label" | "at">;

/** A person who is on a call or is being rung. */
export interface Participant {
  /** Ends the call on the participant's side: a telephone's line drops, a device is told that its call is over. */
  readonly hangUp: () => void;
  refusesHold?: boolean;
  /** A member of the organisation. */
  isMember?: boolean;
  party?: Party;
}

export interface ConferenceOptions {
  readonly id: string;
  /** The participant whose call it is: when they leave, the call ends for all, unless a colleague takes it over. */
  readonly owner: ParticipantLabel;
  readonly backend: Backend;
  /** Everybody on the call hears a beep first. */
  readonly isRecorded: boolean;
  readonly onEnd: () => void;
}

/** One stored call and everybody on it. */
export class Conference {
  readonly room = new Room();
  private readonly participants = new Map<ParticipantLabel, Participant>();
  private readonly meters = new Map<Party, (frame: Frame | undefined) => void>();
  private readonly options: ConferenceOptions;
  private ringback: Party | undefined;
  private recording: Recorder | undefined;
  private hasTalked = false;
  private box: VoicemailBox | undefined;
  private isEnded = false;

  constructor(options: ConferenceOptions) {
    this.options = options;
    this.room.onSpoken = (party, frame) => this.meters.get(party)?.(frame);
  }

  get id(): string {
    return this.options.id;
  }

  labelOf(party: Party): ParticipantLabel | undefined {
    return [...this.participants].find(([, participant]) => participant.party === party)?.[0];
  }

  has(label: ParticipantLabel): boolean {
    return this.participants.has(label);
  }

  /** The participant is being rung. */
  expect(label: ParticipantLabel, participant: Participant): void {
    if (this.isEnded) return participant.hangUp();
    this.participants.set(label, participant);
  }

  join(label: ParticipantLabel, party: Party, answeredBy?: "machine_start" | "fax"): void {
    const participant = this.participants.get(label);
    if (!participant) return;
    participant.party = party;
    this.room.add(party);
    this.meters.set(
      party,
      watchSpeech((speaking) => {
        this.report(label, { speaking });
        const text = speaking ? undefined : party.said?.();
        if (text) this.options.backend.tell("heard", { voiceCallId: this.id, label, text });
      }),
    );
    this.report(label, { status: "connected", ...(answeredBy && { answeredBy }) });
    const isTalk = [...this.participants.values()].filter((each) => each.party).length > 1;
    if (isTalk) this.beginTalk();
  }

  private beginTalk(): void {
    this.silenceRingback();
    this.hasTalked = true;
    if (!this.options.isRecorded || !this.isForRecord()) return;
    // Beeps again for each person who joins later, so that nobody is recorded without being told.
    const beep = signal(BEEP_MS, () => this.room.remove(beep));
    this.room.add(beep);
    this.recording ??= recorder((sound, startedAt) =>
      this.options.backend.keep({ voiceCallId: this.id, kind: "recording", sound, startedAt }),
    );
    this.room.recorder = this.recording.hear;
  }

  /** Members aren't recorded among themselves, nor outside parties who wait for one, whoever else comes meanwhile. */
  private isForRecord(): boolean {
    return this.hasOutsider() && !this.isWaiting();
  }

  private hasOutsider(): boolean {
    return [...this.participants.values()].some(({ party, isMember }) => party && !isMember);
  }

  /** What a caller hears until somebody answers. */
  playRingback(): void {
    const tone = ringbackTone();
    let time = 0;
    this.ringback = {
      speak: () => {
        const isOn = time % (RINGBACK.on + RINGBACK.off) < RINGBACK.on;
        time += FRAME_MS;
        return isOn ? tone.next() : undefined;
      },
      hear: () => undefined,
    };
    this.room.add(this.ringback);
  }

  /** Nobody answered: the caller may leave a message. */
  takeMessage(box: VoicemailBox): void {
    if (this.isEnded) return;
    this.box = box;
    this.room.add(box);
  }

  private silenceRingback(): void {
    if (this.ringback) this.room.remove(this.ringback);
    this.ringback = undefined;
  }

  /** The participant hung up, didn't answer, or lost the connection. */
  leave(label: ParticipantLabel, status: TerminalStatus, failureReason?: string): void {
    const participant = this.take(label);
    if (!participant || this.isEnded) return;
    const wasConnected = participant.party !== undefined;
    this.report(
      label,
      wasConnected ? { left: true } : { status: "failed", outcome: status, ...(failureReason && { failureReason }) },
    );
    if (!this.isForRecord()) this.room.recorder = undefined;
    const isOver = this.has(this.options.owner) ? this.participants.size === 1 : !this.isTakenOver();
    if (isOver) return this.end(this.hasTalked ? "completed" : status);
    if (this.isWaiting() && !this.ringback) this.playRingback();
  }

  private isTakenOver(): boolean {
    const present = [...this.participants.values()].filter(({ party }) => party);
    return (present.length > 1 && present.some(({ isMember }) => isMember)) || this.isWaiting();
  }

  /** The member has left, and the outside party hears a colleague's telephone ring. */
  private isWaiting(): boolean {
    const colleagues = [...this.participants.values()].filter(({ isMember }) => isMember);
    return colleagues.length > 0 && colleagues.every(({ party }) => !party) && this.hasOutsider();
  }

  /** Removes the participant without hanging up. */
  take(label: ParticipantLabel): Participant | undefined {
    const participant = this.participants.get(label);
    this.participants.delete(label);
    if (participant?.party) {
      this.room.remove(participant.party);
      this.meters.delete(participant.party);
    }
    return participant;
  }

  hold(label: ParticipantLabel, held: boolean): void {
    const participant = this.participants.get(label);
    if (!participant?.party) return;
    if (participant.refusesHold) {
      return this.report(label, { holdError: held ? "Couldn't put on hold." : "Couldn't resume." });
    }
    this.room.hold(participant.party, held);
    this.report(label, { held });
  }

  end(terminalStatus: TerminalStatus): void {
    if (this.isEnded) return;
    this.isEnded = true;
    this.recording?.end();
    const { backend } = this.options;
    const voiceCallId = this.id;
    const sound = this.box?.finish();
    if (sound) backend.keep({ voiceCallId, kind: "voicemail", sound });
    const status = this.box ? (sound ? "voicemail" : "missed") : terminalStatus;
    backend.tell("callEnded", { voiceCallId, terminalStatus: status, at: Date.now() });
    for (const label of [...this.participants.keys()]) this.take(label)?.hangUp();
    this.options.onEnd();
  }

  report(label: ParticipantLabel, change: ParticipantChange): void {
    this.options.backend.tell("participantChanged", { voiceCallId: this.id, label, at: Date.now(), ...change });
  }
}
