const LONGEST = 200;
/** Fewer digits stand in nearly every number. */
const LEAST_DIGITS = 5;

/**
 * How the inbox is searched: every word occurs in what an entry is found by. Phone numbers are found however they are
 * written, "503-555-0152" as well as "(503) 555".
 */
export function inboxSearch(search = ""): (searchText: string) => boolean {
  const text = search.trim().slice(0, LONGEST).toLowerCase();
  const words = text.split(/\s+/);
  const digits = /^[\d\s().+-]+$/.test(text) ? text.replaceAll(/\D/g, "") : "";
  const isNumber = digits.length >= LEAST_DIGITS;
  return (searchText) => words.every((word) => searchText.includes(word)) || (isNumber && searchText.includes(digits));
}
