import { escapeMarkup } from "@velto/utils/escape-markup";

// Advertising says who sends it and how to hear no more: 15 U.S.C. 7704(a)(5) for letters; carriers expect it of texts.

export const STOP_OFFER = "Reply STOP to opt out.";

/** The first text of a sequence, with the way out that it may have in words of its own. */
export const withStopOffer = (text: string): string =>
  /\b(reply|text|send|answer)\b[^.!?]*\bstop\b/i.test(text) ? text : `${text.trimEnd()}\n${STOP_OFFER}`;

interface Sender {
  name: string;
  address?: { streetAddress: string; city: string; state: string; zip: string } | undefined;
}

/** What each letter of a sequence ends with, as text and for mail programs. */
export function letterEnding({ name, address }: Sender): { text: string; html: string } {
  const place = address && [address.streetAddress, address.city, `${address.state.toUpperCase()} ${address.zip}`];
  const lines = [
    name,
    place?.filter((part) => part.trim() !== "").join(", "),
    'Reply "unsubscribe" to hear no more from us.',
  ].filter((line) => line !== undefined && line !== "");
  return { text: `\n\n${lines.join("\n")}`, html: `<p>${lines.map((line) => escapeMarkup(line!)).join("<br>")}</p>` };
}
