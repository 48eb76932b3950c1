// For numbers that must be dialled here, or fail. `phone` reads those of any country, and answers with null.
import type { PhoneNumberForms } from "./phone";

/** Ten digits however they are written, with or without the country's 1. Fails for anything else. */
export function parseAnyPhone(phone: string): PhoneNumberForms {
  const digits = phone.replace(/\D/g, "");
  // Some numbers of other countries have ten digits as well.
  const isForeign = /^\s*\+(?!\s*1)/.test(phone);
  const number = digits.length === 10 ? `1${digits}` : digits;
  if (isForeign || number.length !== 11 || !number.startsWith("1")) {
    throw new Error(`Failed to parse phone number: ${phone}`, {
      cause: new Error(`Invalid phone number length: ${phone}`),
    });
  }
  const [area, exchange, line] = [number.slice(1, 4), number.slice(4, 7), number.slice(7)];
  return { e164: `+${number}`, formatted: `(${area}) ${exchange}-${line}` };
}
