import { isLetterFieldKey, type LetterValues } from "./letter-fields";

/**
 * Fills the fields of a letter's HTML. Values are escaped: what looks like markup in a company's name is printed as it
 * is. Unknown fields and fields without a value are removed.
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
