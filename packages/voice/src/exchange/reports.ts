// What the exchange and the backend tell each other about calls.

/** "caller", "callee", or "invite:" and the invitation's request id. */
export type ParticipantLabel = string;

export type TerminalStatus = "completed" | "busy" | "no_answer" | "failed" | "canceled" | "missed" | "voicemail";

/** Told by the exchange, in the order in which it happened. */
export interface ExchangeReports {
  /** A member's device wants to place a call. The answer has the number that is dialled: the record's own. */
  callStarted: {
    ask: { voiceCallId: string; membershipId: string; to: string; at: number };
    answer: { from: string; to: string; isRecorded: boolean };
  };
  /** Somebody calls a number. Nothing comes back for a number that is none of ours. */
  callArrived: {
    ask: { from: string; to: string; at: number };
    answer: { voiceCallId: string; membershipId: string; greetingUrl: string | null; isRecorded: boolean } | null;
  };
  participantChanged: {
    ask: {
      voiceCallId: string;
      label: ParticipantLabel;
      at: number;
      status?: "connected" | "failed";
      failureReason?: string;
      /** What answered, when it wasn't a person. */
      answeredBy?: "machine_start" | "fax";
      held?: boolean;
      holdError?: string;
      muted?: boolean;
      speaking?: boolean;
      /** It is on the call no more. */
      left?: true;
      /** Why somebody who was rung never came. */
      outcome?: TerminalStatus;
    };
    /** Whether they have come to the call with this. */
    answer: boolean;
  };
  /** What somebody has just said. */
  heard: { ask: { voiceCallId: string; label: ParticipantLabel; text: string }; answer: null };
  /** The caller is leaving a message. */
  voicemailStarted: { ask: { voiceCallId: string; at: number }; answer: null };
  /** Whatever was live before is over. */
  companyStarted: { ask: { at: number }; answer: null };
  callEnded: {
    ask: {
      voiceCallId: string;
      terminalStatus: TerminalStatus;
      at: number;
      /** Given when only a device has named the call: it must be this member's own. */
      membershipId?: string;
    };
    answer: null;
  };
}

export type ReportName = keyof ExchangeReports;

export const NOT_ORDERED = "Nothing was ordered under this id.";

/** Asked by the backend. */
export type ExchangeCommand =
  | {
      type: "invite";
      voiceCallId: string;
      label: ParticipantLabel;
      from: string;
      target: { membershipId: string } | { phoneNumber: string };
    }
  | { type: "hold"; voiceCallId: string; label: ParticipantLabel; held: boolean }
  /** Plays a recording to the other party and hangs up; the member is free at once. */
  | { type: "leaveMessage"; voiceCallId: string; url: string }
  | { type: "hangUp"; voiceCallId: string }
  /** A number is rented or a registration paid for, once for each id. */
  | { type: "order"; id: string; item: string }
  /** Refused for an id that nothing was ordered under. */
  | { type: "findOrder"; id: string }
  | { type: "giveBack"; id: string }
  /** An outside caller, raised by hand. */
  | { type: "callIn"; from: string; to: string; voicemail: boolean };
