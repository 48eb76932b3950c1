import { AsYouType, isPossiblePhoneNumber } from "libphonenumber-js/min";

const digitsOf = (text: string) => text.replace(/\D/g, "");

/** As members write numbers: "(216) 555-0123". No area code begins with 1, so a leading one is the country's. */
export function formatPhone(phone: string): string {
  const digits = digitsOf(phone);
  return new AsYouType("US").input(digits.length > 1 && digits.startsWith("1") ? digits.slice(1) : digits);
}

/** The number for storing and dialling; nothing unless it is a whole North American one. */
export function parseNorthAmericanPhone(text: string): string | undefined {
  const digits = digitsOf(text);
  if (digits.length === 10) return `+1${digits}`;
  return digits.length === 11 && digits.startsWith("1") ? `+${digits}` : undefined;
}

export type PhoneText = {
  /** What the field shows. */
  shown: string;
  /** What the form keeps: the text as typed until it is a whole number. */
  stored: string;
};

/** What a typed text becomes. Taking away a bracket or hyphen takes the digit before it, else it would come back. */
export function typePhone(text: string, previous: string): PhoneText {
  const isStuck = text.length < previous.length && digitsOf(text) === digitsOf(previous);
  const typed = isStuck ? digitsOf(text).slice(0, -1) : text;
  const number = isPossiblePhoneNumber(typed, "US") ? parseNorthAmericanPhone(typed) : undefined;
  return { shown: formatPhone(typed), stored: number ?? typed };
}

/** A pasted text is read whole, before the field's length cuts it; nothing when it can be taken like typing. */
export function pastePhone(text: string, maxLength: number): PhoneText | undefined {
  const trimmed = text.trim();
  const number = parseNorthAmericanPhone(trimmed);
  if (number) return { shown: formatPhone(number), stored: number };
  return trimmed.length > maxLength ? { shown: trimmed, stored: trimmed } : undefined;
}
