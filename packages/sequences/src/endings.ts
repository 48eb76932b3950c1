import { escapeMarkup } from "@velto/utils/escape-markup";
import { RuleError } from "@velto/utils/rule-error";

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

/** The address in one line; undefined while a part of it is missing. */
export function addressLine({ address }: Pick<Sender, "address">): string | undefined {
  if (!address || Object.values(address).some((part) => !part.trim())) return undefined;
  const { streetAddress, city, state, zip } = address;
  return `${streetAddress}, ${city}, ${state.toUpperCase()} ${zip}`;
}

/** What each letter of a sequence ends with, as text and for mail programs. Without an address none may leave. */
export function letterEnding(sender: Sender): { text: string; html: string } {
  const address = addressLine(sender);
  if (!address) throw new RuleError("Emails of sequences need your company's address. Enter it in Settings, Company.");
  const lines = [sender.name, address, LETTER_OFFER];
  return { text: `\n\n${lines.join("\n")}`, html: `<p>${lines.map(escapeMarkup).join("<br>")}</p>` };
}

/** A link to unsubscribe, for borrowers whose reply the program can't read: it reads connected mailboxes only. */
export const withUnsubscribeLink = (letter: { text: string; html?: string | undefined }, url: string) => ({
  text: `${letter.text}\nOr unsubscribe here: ${url}`,
  html: letter.html && `${letter.html}<p><a href="${escapeMarkup(url)}">Unsubscribe</a></p>`,
});
