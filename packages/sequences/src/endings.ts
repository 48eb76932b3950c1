import { escapeMarkup } from "@velto/utils/escape-markup";

// Advertising says who sends it and how to hear no more: 15 U.S.C. 7704(a)(5) for letters; carriers expect it of texts.

export const STOP_OFFER = "Reply STOP to opt out.";

/** "Reply with a time and I'll stop by" is none, "Text STOP anytime" is one. */
const OWN_OFFER = /\b(?:reply|text|send|answer)\b[^.!?]*(?<!\b(?:ll|will|can|we|i|and) )\bstop\b(?! (?:by|in|over)\b)/i;

/** The first text of a sequence, with the way out that it may have in words of its own. */
export const withStopOffer = (text: string): string =>
  OWN_OFFER.test(text) ? text : `${text.trimEnd()}\n${STOP_OFFER}`;

const LETTER_OFFER = 'Reply "unsubscribe" to hear no more from us.';

interface Sender {
  name: string;
  address?: { streetAddress: string; city: string; state: string; zip: string } | undefined;
}

/** What each letter of a sequence ends with, as text and for mail programs. */
export function letterEnding({ name, address }: Sender): { text: string; html: string } {
  const place = address && [address.streetAddress, address.city, `${address.state.toUpperCase()} ${address.zip}`];
  const lines = [name, place?.filter((part) => part.trim() !== "").join(", "), LETTER_OFFER].filter(
    (line) => line !== undefined && line !== "",
  );
  return { text: `\n\n${lines.join("\n")}`, html: `<p>${lines.map((line) => escapeMarkup(line!)).join("<br>")}</p>` };
}
