import { Schema } from "effect";

/** The id of a stored call. Branded, so that unchecked text can't stand in for one. */
export const VoiceCallId = Schema.String.check(Schema.isPattern(/^\S+$/)).pipe(Schema.brand("VoiceCallId"));
export type VoiceCallId = typeof VoiceCallId.Type;

const PhoneNumber = Schema.String.check(Schema.isPattern(/^\+[1-9]\d{1,14}$/));

/** What an incoming call must carry. */
export const CallCustomParameters = Schema.Struct({ voiceCallId: VoiceCallId });

export const PlaceCallArgs = Schema.Struct({ to: PhoneNumber, voiceCallId: VoiceCallId });
export type PlaceCallArgs = typeof PlaceCallArgs.Type;

export const StartCallArgs = Schema.Struct({
  displayName: Schema.optional(Schema.String),
  id: Schema.NonEmptyString,
  loanKey: Schema.optional(Schema.String),
  to: PhoneNumber,
});
export type StartCallArgs = typeof StartCallArgs.Type;

/** Keypad tones; "w" is a pause. */
export const Digits = Schema.String.check(Schema.isPattern(/^[0-9*#w]+$/));

/** What the member reads when an input doesn't fit. */
export const INPUT_REFUSALS = {
  digits: "Use digits, *, #, or w for a pause.",
  placeCall: "A voiceCallId and an E.164 phone number are required.",
  startCall: "A call ID and an E.164 phone number are required.",
} as const;
