import { fetchWithin } from "@velto/utils/fetch-within";
import type { ExchangeCommand, ParticipantLabel } from "@velto/voice/exchange/reports";
import { choosePartner } from "./choosePartner";
import { twilio } from "./twilio";

/** A call as the telephone company knows it. */
export interface PartnerCall {
  voiceCallId: string;
  /** The telephone company's id of the call, once it has told. */
  providerCallId?: string;
  /** The other party's line. */
  participantCallSid?: string;
  isRecorded?: boolean;
  /** Whether an answering machine hears the member's recording automatically. */
  leavesMessage?: boolean;
}

export interface Invitation {
  label: ParticipantLabel;
  /**
   * The number that the other party sees: the organisation's, or with the company's token that of an outside caller.
   */
  from: string;
  callToken?: string;
  target: { membershipId: string } | { phoneNumber: string };
}

/**
 * Connects people on calls. It answers once it has accepted a request; the outcome is reported to the endpoints of
 * `twilio.ts` and `exchange.ts`, which call the same functions.
 */
export interface TelephonyPartner {
  invite(call: PartnerCall, invitation: Invitation): Promise<void>;
  hold(call: PartnerCall, label: ParticipantLabel, held: boolean): Promise<void>;
  /** Resumes the recording of a call, or pauses it. */
  record(call: PartnerCall, isOn: boolean): Promise<void>;
  /** Plays a recording to the other party and hangs up; the member's own line ends at once. */
  leaveMessage(call: PartnerCall, url: string): Promise<void>;
  /** Whether a call that began long ago has ended: the report of its end may have got lost. */
  isOver(call: PartnerCall): Promise<boolean>;
  /** Ends the call for everybody. `lines` may still be ringing outside the conference. */
  hangUp(call: PartnerCall, lines: readonly string[]): Promise<void>;
}

const LONGEST_ANSWER = 15_000;

/** Sends a command to the exchange of this machine, which plays the telephone company. */
export async function exchangeCommand(body: ExchangeCommand): Promise<void> {
  const { EXCHANGE_URL: url, EXCHANGE_KEY: key } = process.env;
  if (!url) throw new Error("There is no exchange on this machine.");
  const response = await fetchWithin(LONGEST_ANSWER, url, {
    method: "POST",
    headers: { "content-type": "application/json", authorization: `Bearer ${key}` },
    body: JSON.stringify(body),
  });
  if (response.ok) return;
  const { error = "The exchange refused." } = (await response.json().catch(() => ({}))) as { error?: string };
  throw new Error(error);
}

/** The exchange of this machine, with people at its test numbers. */
const standIn: TelephonyPartner = {
  invite: ({ voiceCallId }, invitation) => exchangeCommand({ type: "invite", voiceCallId, ...invitation }),
  hold: ({ voiceCallId }, label, held) => exchangeCommand({ type: "hold", voiceCallId, label, held }),
  // The exchange itself leaves out what is said while a participant is on hold.
  record: async () => undefined,
  leaveMessage: ({ voiceCallId }, url) => exchangeCommand({ type: "leaveMessage", voiceCallId, url }),
  // The exchange reports by itself when it has been away.
  isOver: async () => false,
  hangUp: ({ voiceCallId }) => exchangeCommand({ type: "hangUp", voiceCallId }),
};

/** Plays a person who calls one of the organisation's numbers, where partners are played. */
export const callIn = (call: Omit<Extract<ExchangeCommand, { type: "callIn" }>, "type">) =>
  exchangeCommand({ type: "callIn", ...call });

export const telephonyPartner = () =>
  choosePartner({
    settings: "TELEPHONY",
    client: twilio,
    standIn,
    missing: "No telephone service is connected.",
  });
