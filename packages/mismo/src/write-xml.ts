import { escapeMarkup } from "@velto/utils/escape-markup";

/** An element's content: its text, or what stands in it by name. Names with "@" are attributes, lists are repeated elements. */
export type XmlTree = string | undefined | readonly XmlTree[] | { readonly [name: string]: XmlTree };

/**
 * The standard sorts an element's children by name, except for these, which come first, and for extensions, which come
 * last.
 */
const FIRST = ["INDIVIDUAL", "LEGAL_ENTITY", "CONTACT_POINT_EMAIL", "CONTACT_POINT_TELEPHONE"];

const placeOf = (name: string) => (FIRST.includes(name) ? 0 : name === "EXTENSION" ? 2 : 1);

export function inOrder(one: string, other: string): number {
  const [a, b] = [one.toLowerCase(), other.toLowerCase()];
  return placeOf(one) - placeOf(other) || (a < b ? -1 : a > b ? 1 : 0);
}

/** Characters that may have been pasted into a field: no system reads a file that holds one. */
const UNWRITABLE = /(?![\t\n\r])[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu;

const written = (text: string) => escapeMarkup(text.replace(UNWRITABLE, ""));

/** This element tells a party's role even when it is empty. */
const TELLING = "BORROWER";

/** Elements without content are left out: an empty element would state a fact. */
export function writeXml(name: string, content: XmlTree, indent = ""): string {
  if (content === undefined || content === "") return "";
  if (typeof content === "string") return `${indent}<${name}>${written(content)}</${name}>\n`;
  if (isList(content)) return content.map((item) => writeXml(name, item, indent)).join("");
  const names = Object.keys(content);
  const attributes = names.filter((key) => key.startsWith("@") && content[key] !== undefined);
  const inside = names
    .filter((key) => !key.startsWith("@"))
    .toSorted(inOrder)
    .map((key) => writeXml(key, content[key], `${indent}  `))
    .join("");
  // An element with nothing but a label says nothing.
  if (!inside && name !== TELLING && !attributes.some((key) => key !== "@xlink:label")) return "";
  const start = [name, ...attributes.map((key) => `${key.slice(1)}="${written(content[key] as string)}"`)].join(" ");
  return inside ? `${indent}<${start}>\n${inside}${indent}</${name}>\n` : `${indent}<${start}/>\n`;
}

const isList = (content: XmlTree): content is readonly XmlTree[] => Array.isArray(content);
