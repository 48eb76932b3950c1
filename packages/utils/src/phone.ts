// For numbers of any country. Those that must be dialled here, or fail, are read by `north-american-phone`.
import { type CountryCode, parsePhoneNumberFromString } from "libphonenumber-js/max";

export interface PhoneNumberForms {
  /** For storing and dialling: "+14155550123". */
  e164: string;
  /** As people of the number's own country write it: "(415) 555-0123". */
  formatted: string;
}

/** Lists show the same numbers again and again, and reading one takes longer than all else in its row. */
const known = new Map<string, PhoneNumberForms | null>();
const MOST_KNOWN = 1000;

/** Reads a phone number as people type it. Null when it can't be one. */
export function parseAnyPhone(phoneNumber?: string, countryCode: CountryCode = "US"): PhoneNumberForms | null {
  const key = `${countryCode} ${phoneNumber}`;
  const last = known.get(key);
  if (last !== undefined) return last;
  const forms = readPhone(phoneNumber, countryCode);
  if (known.size >= MOST_KNOWN) known.clear();
  known.set(key, forms);
  return forms;
}

/** As people write it, "(614) 555-0150"; a name or an unreadable text stays as it is. */
export function formatPhone(text: string): string;
export function formatPhone(text: string | undefined): string | undefined;
export function formatPhone(text: string | undefined): string | undefined {
  return parseAnyPhone(text)?.formatted ?? text;
}

function readPhone(phoneNumber: string | undefined, countryCode: CountryCode): PhoneNumberForms | null {
  try {
    const parsed = parsePhoneNumberFromString(phoneNumber ?? "", countryCode);
    if (!parsed?.isPossible() || !parsed.isValid()) return null;
    return { e164: parsed.number, formatted: parsed.formatNational() };
  } catch (error) {
    // Logs the reason alone: the typed text may be a borrower's number.
    console.error("Error parsing phone number:", error instanceof Error ? error.message : "unknown failure");
    return null;
  }
}

/** The fifty states, D.C. and the territories. */
const AMERICAN: readonly (CountryCode | undefined)[] = ["US", "PR", "VI", "GU", "AS", "MP"];
const ORDINARY = ["FIXED_LINE", "MOBILE", "FIXED_LINE_OR_MOBILE"];
/** Paid by the call, in any area code. */
const PAID = /^\+1\d{3}976/;

/**
 * An American number at which a person answers. Calls and texts to other numbers can cost the caller extra, which goes
 * to the number's owner.
 */
export function isOrdinaryAmericanPhone(phoneNumber: string): boolean {
  const parsed = parsePhoneNumberFromString(phoneNumber, "US");
  if (!parsed || PAID.test(parsed.number)) return false;
  return AMERICAN.includes(parsed.country) && ORDINARY.includes(parsed.getType() ?? "");
}
