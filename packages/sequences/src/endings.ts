import { escapeMarkup } from "@velto/utils/escape-markup";

// Advertising says who sends it and how to hear no more: 15 U.S.C. 7704(a)(5) for letters; carriers expect it of texts.

export const STOP_OFFER = "Reply STOP to opt out.";

/** "Reply with a time and I'll stop by" is none, "Text STOP anytime" is one. */
const OWN_OFFER = /\b(?:reply|text|send|answer)\b[^.!?]*(?<!\b(?:ll|will|can|we|i|and) )\bstop\b(?! (?:by|in|over)\b)/i;

/** The first text of a sequence, with the way out that it may have in words of its own. */
export const withStopOffer = (text: string): string =>
  OWN_OFFER.test(text) ? text : `${text.trimEnd()}\n${STOP_OFFER}`;

const LETTER_OFFER = 'Reply "unsubscribe" to hear no more from us.';

const OFFERS = /reply\s+["“”]?(?:stop|unsubscribe)["“”]?\s+to\s+(?:opt\s+out|hear\s+no\s+more\s+from\s+us)\b\.?/gi;

const LINK = String.raw`\b(?:click|tap|visit|follow|link|https?|www)\b`;

/** Below the letters of borrowers who have a firm, to the end of the sentence: "To stop receiving our newsletter, click here." */
const OFFERS_OF_FIRMS = new RegExp(
  `(?<=^|[\\n.!?]\\s{0,3})(?:${[
    String.raw`(?:to|you (?:can|may)(?: also)?) (?:unsubscribe|opt[ -]out|stop receiving)\b(?! (?:me|us)\b)(?=[^\n]{0,200}${LINK})`,
    String.raw`(?:click|tap|visit|follow)\b[^\n.!?]{0,200}\b(?:unsubscribe|opt[ -]out)\b(?! (?:me|us)\b)`,
    String.raw`if you (?:no longer|would|do not|don['’]t|prefer|want|wish)\b[^\n.!?]{0,100}\b(?:receiv|get|unsubscrib|opt[ -]out)[^\n.!?]{0,200}${LINK}`,
    // "Privacy | Unsubscribe"
    String.raw`unsubscribe\s?[|•·]|[^\n|•·]{1,100}[|•·]\s?unsubscribe\b`,
  ].join("|")})(?:[^\\n.!?]|[.!?](?!\\s|$))*`,
  "gi",
);

/**
 * What somebody writes but for our own offers: telephones and mail programs repeat what is answered, in whatever language
 * they introduce it. Who writes nothing else means it.
 */
export function withoutOffers(text: string): string {
  const own = text.replaceAll(OFFERS, " ").replaceAll(OFFERS_OF_FIRMS, " ");
  return /[\p{L}\p{N}]/u.test(own) ? own : text;
}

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
