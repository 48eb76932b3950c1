import { fetchWithin } from "@velto/utils/fetch-within";
import type { ExchangeCommand, ParticipantLabel } from "@velto/voice/exchange/reports";
import { choosePartner } from "./choosePartner";
import { twilio } from "./twilio";

/** A call as the telephone company knows it. */
export interface PartnerCall {
  voiceCallId: string;
  /** The company's own name for it, once it has told. */
  providerCallId?: string;
  /** The other party's line. */
  participantCallSid?: string;
  isRecorded?: boolean;
  /** A machine that answers hears the member's recording, without anybody's doing. */
  leavesMessage?: boolean;
}

export interface Invitation {
  label: ParticipantLabel;
  /** The number that shows: the organisation's, or with its token that of somebody who calls. */
  from: string;
  callToken?: string;
  target: { membershipId: string } | { phoneNumber: string };
}

/**
 * Joins people on calls. It answers once a wish is taken; what comes of it is reported to the endpoints of
 * `twilio.ts` and `exchange.ts`, which drive the same functions.
 */
export interface TelephonyPartner {
  invite(call: PartnerCall, invitation: Invitation): Promise<void>;
  hold(call: PartnerCall, label: ParticipantLabel, held: boolean): Promise<void>;
  /** Goes on recording a call, or leaves out what is said from now on. */
  record(call: PartnerCall, isOn: boolean): Promise<void>;
  /** Plays a recording to the other party and hangs up; the member's own line ends at once. */
  leaveMessage(call: PartnerCall, url: string): Promise<void>;
  /** What has become of a call that was begun long ago. News of its end may have been lost. */
  isOver(call: PartnerCall): Promise<boolean>;
  /** Ends the call for all. `lines` may still be ringing, and belong to nothing yet. */
  hangUp(call: PartnerCall, lines: readonly string[]): Promise<void>;
}

const LONGEST_ANSWER = 15_000;

/** Asks the exchange of this machine, which plays the telephone company. */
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
  // It leaves out by itself what is said while somebody is on hold.
  record: async () => undefined,
  leaveMessage: ({ voiceCallId }, url) => exchangeCommand({ type: "leaveMessage", voiceCallId, url }),
  // It tells when it has been away.
  isOver: async () => false,
  hangUp: ({ voiceCallId }) => exchangeCommand({ type: "hangUp", voiceCallId }),
};

/** Somebody outside calls one of the organisation's numbers. Only where partners are played. */
export const callIn = (call: Omit<Extract<ExchangeCommand, { type: "callIn" }>, "type">) =>
  exchangeCommand({ type: "callIn", ...call });

export const telephonyPartner = () =>
  choosePartner({
    settings: "TELEPHONY",
    client: twilio,
    standIn,
    missing: "No telephone service is connected.",
  });
