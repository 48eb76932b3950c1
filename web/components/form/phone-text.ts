import type { Reading } from "@velto/ui/hooks/use-formatted-input";
import { parseAnyPhone as parseNorthAmericanPhone } from "@velto/utils/north-american-phone";
import { parseAnyPhone } from "@velto/utils/phone";
import { AsYouType } from "libphonenumber-js/max";

const PHONE_REFUSAL = "Enter a ten-digit phone number such as (216) 555-0123.";

export const PHONE_LENGTH = "(216) 555-0123".length;

const digitsOf = (text: string) => text.replace(/\D/g, "");

/** As members write numbers: "(216) 555-0123". No area code begins with 1, so a leading one is the country's. */
export function formatPhone(phone: string): string {
  const digits = digitsOf(phone);
  return new AsYouType("US").input(digits.length > 1 && digits.startsWith("1") ? digits.slice(1) : digits);
}

/** A stored number as members read it. What can't be read as one of ours stays as it is. */
export function writePhone(stored: string): string {
  const number = parseAnyPhone(stored)?.e164 ?? stored.trim();
  return /^\+1\d{10}$/.test(number) ? formatPhone(number) : number;
}

const isForeign = (text: string) => /^\s*\+(?!\s*1)/.test(text);
const isPhoneLike = (text: string) => /^[\d\s()+./-]*$/.test(text);

/** Numbers of other countries are left as typed: grouping them like ours would spoil them. */
export function arrangePhone(text: string, previous = ""): string {
  const digits = digitsOf(text);
  // The bracket before an area code stays until that comes: without it the input would pass for emptied.
  if (isForeign(text) || !isPhoneLike(text) || !digits) return text;
  const before = digitsOf(previous);
  // Who takes the 2 of "216" away, to put another digit there, has a 1 in front that isn't the country's.
  const wasUncovered = digits.length < before.length && before.endsWith(digits);
  const isOwn = digits.startsWith("1") && (wasUncovered || /^1\d/.test(before));
  return isOwn ? formatPhone(`2${digits.slice(1)}`).replace("2", "1") : formatPhone(text);
}

/** The number for storing and dialling. Until it is whole, a form's own state holds the text as typed. */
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

/** With words alone around it: further digits may be an extension, which would be lost. */
const NUMBER = /^\D*?(\+?\s*[\d(][\d\s()./-]{6,}\d)\D*$/;

/** Letters have words around a number, and hyphens at which no line ends. */
function numberIn(text: string): string {
  const plain = text.replaceAll(/[\u2010-\u2015]/g, "-");
  return isPhoneLike(plain) ? plain : (NUMBER.exec(plain)?.[1] ?? text);
}

/** A whole number replaces what stood there, before the input's length cuts it. Single digits are put in like typed ones. */
export function readPastedPhone(text: string): Reading<string> | undefined {
  const reading = readPhone(numberIn(text));
  const isPart = reading.refusal !== undefined && reading.isUnfinished && text.trim().length <= PHONE_LENGTH;
  return isPart ? undefined : reading;
}
