// 47 CFR 64.1200(a)(10) names the words that end it at once, and binds us as well to any other plain way of saying it: those
// are read by a language model, and by the officer where it is in doubt.

const STOP_WORDS = new Set(["stop", "stopall", "unsubscribe", "cancel", "end", "quit", "revoke", "optout"]);
const START_WORDS = new Set(["start", "unstop"]);

/** "Stop 😂" is a joke among friends. */
const lettersOf = (text: string) => text.toLowerCase().replaceAll(/[^\p{L}\p{N}\p{Extended_Pictographic}]/gu, "");

/** Telephone companies obey it as well, and then take no more texts of ours. */
export const isStopWord = (text: string): boolean => STOP_WORDS.has(lettersOf(text));

const MAIL_PROGRAM = /^(?:sent (?:from|with|via)|get \w+ for) /i;
/** "Kind regards," */
const CLOSING = /^(?:\p{L}+ ){0,2}(?:regards|wishes|thanks|thank you|yours|truly|sincerely)[,.!]?$/iu;
/** Names, numbers and addresses. */
const isOfSignature = (word: string) =>
  /@|^(?:www\.|https?:)/i.test(word) || /^[^\p{L}\p{N}]*(?:\p{Lu}|\p{N}|$)/u.test(word);
/** "VP of Operations" has two words, but "the 3 PM" begins with one that no signature has. */
const BETWEEN_WORDS = /(?:\s+(?:of|and|for|the))*\s+/;
/** "Cancel" above "Thursday 3 PM" speaks of an appointment. */
const TIME =
  /\b(?:(?:mon|tues|wednes|thurs|fri|satur|sun)day|(?:mon|tue|wed|thu|fri|sat|sun|jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*\.? \d+|today|tonight|tomorrow|\d+\s*[ap]m|\d{1,2}[:/]\d{1,2})\b/i;
const isSignature = (line: string): boolean =>
  MAIL_PROGRAM.test(line) ||
  CLOSING.test(line) ||
  (!/[?!]/.test(line) && !TIME.test(line) && line.split(BETWEEN_WORDS).every(isOfSignature));

/** A message that is nothing but one of these words, however it is written, perhaps with a signature below. */
export function wordIn(text: string): "stop" | "start" | undefined {
  const [first = "", ...others] = text.split("\n").flatMap((line) => line.trim() || []);
  const word = lettersOf(others.every(isSignature) ? first : text);
  if (STOP_WORDS.has(word)) return "stop";
  return START_WORDS.has(word) ? "start" : undefined;
}

/** "automatic" is all that leaves by itself, whichever way it goes. */
export const REFUSABLE = ["automatic", "texts", "calls", "letters"] as const;
export type Refusable = (typeof REFUSABLE)[number];

export type Medium = "sms" | "email" | "call";
export const WAYS = { sms: "texts", email: "letters", call: "calls" } as const satisfies Record<Medium, Refusable>;
