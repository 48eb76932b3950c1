import { DesktopInputError } from "../errors";
import type { SignInOptions } from "../preload/desktop-types";

const URL_KEYS = ["callbackURL", "newUserCallbackURL", "errorCallbackURL"];
export const REQUEST_AUTH_KEYS = ["provider", ...URL_KEYS, "requestSignUp"];

export function parseSignInOptions(input: unknown, webUrl: string): SignInOptions {
  if (input === undefined || input === null) return {};
  const valid =
    typeof input === "object" &&
    !Array.isArray(input) &&
    Object.entries(input).every(([key, value]) => isValidOption(key, value, webUrl));
  if (!valid) throw new DesktopInputError("Invalid sign-in options.");
  return { ...input };
}

function isValidOption(key: string, value: unknown, webUrl: string): boolean {
  if (key === "requestSignUp") return typeof value === "boolean";
  if (!REQUEST_AUTH_KEYS.includes(key) || typeof value !== "string") return false;
  return !URL_KEYS.includes(key) || staysOn(webUrl, value);
}

/** The browser is signed in when it opens this address, so it must belong to our own site. */
function staysOn(webUrl: string, address: string): boolean {
  try {
    return new URL(address, webUrl).origin === webUrl;
  } catch {
    return false;
  }
}
