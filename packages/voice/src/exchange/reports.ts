// What the exchange and the backend tell each other about calls.

/** "caller", "callee", or "invite:" and the invitation's request id. */
export type ParticipantLabel = string;

export type TerminalStatus = "completed" | "busy" | "no_answer" | "failed" | "canceled" | "missed" | "voicemail";

/** Sent by the exchange in the order in which things happened. */
export interface ExchangeReports {
  /** A member's device wants to place a call. The answer contains the number to dial, which is the record's own. */
  callStarted: {
    ask: { voiceCallId: string; membershipId: string; to: string; at: number };
    answer: { from: string; to: string; isRecorded: boolean };
  };
  /** An outside caller rings a number. There is no answer for a number that isn't ours. */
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
      /** The participant has left the call. */
      left?: true;
      /** Why a participant who was rung didn't join. */
      outcome?: TerminalStatus;
    };
    /** Whether the participant has joined the call with this report. */
    answer: boolean;
  };
  /** What a participant has just said. */
  heard: { ask: { voiceCallId: string; label: ParticipantLabel; text: string }; answer: null };
  /** The caller is leaving a message. */
  voicemailStarted: { ask: { voiceCallId: string; at: number }; answer: null };
  /** All calls that were live before are over. */
  companyStarted: { ask: { at: number }; answer: null };
  callEnded: {
    ask: {
      voiceCallId: string;
      terminalStatus: TerminalStatus;
      at: number;
      /** Given when a device has named the call: the call must then be this member's own. */
      membershipId?: string;
    };
    answer: null;
  };
}

export type ReportName = keyof ExchangeReports;

export const NOT_ORDERED = "Nothing was ordered under this id.";

/** Sent by the backend. */
export type ExchangeCommand =
  | {
      type: "invite";
      voiceCallId: string;
      label: ParticipantLabel;
      from: string;
      target: { membershipId: string } | { phoneNumber: string };
    }
  | { type: "hold"; voiceCallId: string; label: ParticipantLabel; held: boolean }
  /** Plays a recording to the other party and then hangs up; the member leaves the call at once. */
  | { type: "leaveMessage"; voiceCallId: string; url: string }
  | { type: "hangUp"; voiceCallId: string }
  /** Rents a number or pays for a registration. The same id is charged only once. */
  | { type: "order"; id: string; item: string }
  /** Refused for an id under which nothing was ordered. */
  | { type: "findOrder"; id: string }
  | { type: "giveBack"; id: string }
  /** Plays an outside caller, for tests and for trying the program. */
  | { type: "callIn"; from: string; to: string; voicemail: boolean };
