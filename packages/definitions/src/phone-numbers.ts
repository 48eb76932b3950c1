import { holdsTyped } from "@velto/utils/search-text";
// Rules on an organisation's numbers that pages apply at once and functions confirm.

/** Shown until the company has an account at a telephone company. */
export const NO_TELEPHONE = "No telephone service is connected.";

interface SearchedNumber {
  number: string;
  assigneeName?: string;
  assigneeEmail?: string;
}

/** Finds numbers by their digits, however these are written, and by their holder. */
export function matchesNumberSearch(
  { number, assigneeName = "", assigneeEmail = "" }: SearchedNumber,
  searchQuery = "",
): boolean {
  const text = searchQuery.trim();
  const digits = /^[+()\d\s.-]+$/.test(text) ? text.replace(/\D/g, "") : "";
  if (digits && number.includes(digits)) return true;
  return holdsTyped([`${assigneeName} ${assigneeEmail}`], text);
}

/** Why a member can't send text messages, or null. */
export function noSendingReason(number: { ready: boolean } | null): string | null {
  if (!number) return "Assign a personal number to start messaging";
  return number.ready ? null : "Your number is not ready to send messages";
}
