/*
 * Checks both ends of a voice token exchange: the options of the request and the answer that
 * carries the token. Each parser builds a new object from the fields it knows, and bad input
 * throws a `DesktopInputError`.
 */
import type { VoiceToken } from "../preload/desktop-types";
import { hasOnlyKeys, isRecord } from "./record";
import { ensure } from "./request";

export function parseVoiceTokenInput(input: unknown): { preflight: boolean; refresh: boolean } {
  // No input at all means both flags are off.
  if (input === undefined || input === null) return { preflight: false, refresh: false };
  ensure(
    isRecord(input) &&
      hasOnlyKeys(input, ["preflight", "refresh"]) &&
      Object.values(input).every((value) => value === undefined || typeof value === "boolean"),
    "Invalid voice token request.",
  );
  // A missing or undefined flag becomes false.
  return { preflight: input.preflight === true, refresh: input.refresh === true };
}

export function parseVoiceTokenResponse(value: unknown): VoiceToken {
  const message = "The voice token response was invalid.";
  ensure(isRecord(value) && typeof value.token === "string" && value.token !== "", message);
  const { token, expiresAt } = value;
  // A token without an expiry is valid, and the key is then left out. NaN, infinities and text are
  // refused below.
  if (expiresAt === undefined || expiresAt === null) return { token };
  ensure(typeof expiresAt === "number" && Number.isFinite(expiresAt), message);
  return { token, expiresAt };
}
