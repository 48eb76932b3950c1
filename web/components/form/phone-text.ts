import type { Reading } from "@velto/ui/hooks/use-formatted-input";
import { parseAnyPhone as parseNorthAmericanPhone } from "@velto/utils/north-american-phone";
import { parseAnyPhone } from "@velto/utils/phone";
import { AsYouType } from "libphonenumber-js/max";

const PHONE_REFUSAL = "Enter a ten-digit phone number such as (216) 555-0123.";

export const PHONE_LENGTH = "(216) 555-0123".length;

const digitsOf = (text: string) => text.replace(/\D/g, "");

/**
 * The format in which members write numbers: "(216) 555-0123". No area code begins with 1, so a leading 1 is the
 * country code.
 */
export function formatPhone(phone: string): string {
  const digits = digitsOf(phone);
  return new AsYouType("US").input(digits.length > 1 && digits.startsWith("1") ? digits.slice(1) : digits);
}

/** Formats a stored number. Text that isn't a North American number stays as it is. */
export function writePhone(stored: string): string {
  const number = parseAnyPhone(stored)?.e164 ?? stored.trim();
  return /^\+1\d{10}$/.test(number) ? formatPhone(number) : number;
}

const isForeign = (text: string) => /^\s*\+(?!\s*1)/.test(text);
const isPhoneLike = (text: string) => /^[\d\s()+./-]*$/.test(text);

/** Foreign numbers stay as typed: grouping their digits like ours would be wrong. */
export function arrangePhone(text: string, previous = ""): string {
  const digits = digitsOf(text);
  // Keeps a typed bracket until the area code follows. Without it the input would count as empty.
  if (isForeign(text) || !isPhoneLike(text) || !digits) return text;
  const before = digitsOf(previous);
  // When the member deletes the 2 of "216" to type another digit, the remaining leading 1 isn't the country code.
  const wasUncovered = digits.length < before.length && before.endsWith(digits);
  const isOwn = digits.startsWith("1") && (wasUncovered || /^1\d/.test(before));
  return isOwn ? formatPhone(`2${digits.slice(1)}`).replace("2", "1") : formatPhone(text);
}

/** The number for storing and dialling. Until it is complete, a form's state holds the text as typed. */
export function readPhone(text: string): Reading<string> {
  if (!text.trim()) return { value: "" };
  const number = isForeign(text) ? parseAnyPhone(text)?.e164 : dialled(text);
  return number ? { value: number } : { value: text, refusal: PHONE_REFUSAL, isUnfinished: isPhoneLike(text) };
}

function dialled(text: string): string | undefined {
  try {
    return isPhoneLike(text) ? parseNorthAmericanPhone(text).e164 : undefined;
  } catch {
    return undefined;
  }
}

/** Only words may stand around the number: further digits may be an extension, which would be lost. */
const NUMBER = /^\D*?(\+?\s*[\d(][\d\s()./-]{6,}\d)\D*$/;

/** Finds a number within pasted text. Letters use non-breaking hyphens. */
function numberIn(text: string): string {
  const plain = text.replaceAll(/[\u2010-\u2015]/g, "-");
  return isPhoneLike(plain) ? plain : (NUMBER.exec(plain)?.[1] ?? text);
}

/**
 * A complete pasted number replaces the whole text, before the input's maximum length would cut it. Pasted parts are
 * inserted like typed digits.
 */
export function readPastedPhone(text: string): Reading<string> | undefined {
  const reading = readPhone(numberIn(text));
  const isPart = reading.refusal !== undefined && reading.isUnfinished && text.trim().length <= PHONE_LENGTH;
  return isPart ? undefined : reading;
}
