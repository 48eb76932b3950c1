import { isLetterFieldKey, type LetterValues } from "./letter-fields";

/**
 * Letter text with its fields filled in. A value arrives as text: what looks like markup in a company's name is printed
 * as it stands. A field that nobody knows, or without a value, leaves nothing behind.
 */
export function resolveLetterHtml(html: string, values: Partial<LetterValues>): string {
  const { body } = new DOMParser().parseFromString(html, "text/html");
  for (const token of body.querySelectorAll("span[data-letter-token]")) {
    const key = token.getAttribute("data-letter-token") ?? "";
    token.replaceWith((isLetterFieldKey(key) && values[key]) || "");
  }
  return body.innerHTML;
}

/** The same for a property that may be missing. */
export const resolveRichText = (value: unknown, values: Partial<LetterValues>): unknown =>
  typeof value === "string" ? resolveLetterHtml(value, values) : value;
