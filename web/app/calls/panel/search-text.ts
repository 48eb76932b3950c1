import { AsYouType } from "libphonenumber-js/max";
import { formatPhone } from "@/components/form/phone-text";

const NUMBER_TEXT = /^[+\d\s().-]*$/;

/** True while the text may still become a phone number: it has no letters. */
export const isNumberText = (text: string): boolean => text.trim() !== "" && NUMBER_TEXT.test(text);

/** Formats a phone number of any country while it is typed; a name stays as it is. */
export function formatSearch(text: string): string {
  if (!NUMBER_TEXT.test(text)) return text;
  const digits = text.replace(/\D/g, "");
  const isInternational = text.trimStart().startsWith("+") && !digits.startsWith("1");
  return isInternational ? new AsYouType("US").input(`+${digits}`) : formatPhone(digits);
}
