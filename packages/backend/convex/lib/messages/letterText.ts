const MARKUP = /<(html|body|div|p|br|span|table|img)\b[^<>]*>/i;
const TAG = /(<!--|-->|<[!/]?[a-z[][^<>]*>)/i;

// Not the head itself: a letter may leave it open, and all that follows would be lost.
const UNSEEN = new Set(["style", "script", "title"]);
const BLOCK = /^\/?(address|blockquote|div|dl|dt|h\d|hr|li|ol|pre|section|table|tr|ul)$/;
/** Only the tag tells a quote from what was written, and only to programs: readers get the sign that plain letters have. */
const QUOTE = "\f> ";
/** Signs that nobody writes. They stand before a row's cells until it is known whether it is one of a table or only layout. */
const [FIRST_CELL, CELL] = ["\uE000", "\uE001"];
const BLANKS: Record<string, string | undefined> = {
  br: "\n",
  "/p": "\f\n",
  p: "\f",
  blockquote: QUOTE,
};

const SIGNS: Record<string, string | undefined> = {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  apos: "'",
  nbsp: " ",
  ndash: "–",
  mdash: "—",
  hellip: "…",
  lsquo: "‘",
  rsquo: "’",
  ldquo: "“",
  rdquo: "”",
  bull: "•",
  middot: "·",
  copy: "©",
  reg: "®",
  trade: "™",
};

function signOf(entity: string, name: string): string {
  if (!name.startsWith("#")) return SIGNS[name.toLowerCase()] ?? entity;
  const code = /^#x/i.test(name) ? Number.parseInt(name.slice(2), 16) : Number(name.slice(1));
  return code > 0 && code <= 0x10_ff_ff ? String.fromCodePoint(code) : "";
}

/** No language has so many on one letter. Drawing a letter of nothing else would hold up the window for half a minute. */
const ACCENTS = /(\p{M}{10})\p{M}+/gu;

/**
 * The words of a letter. Mail programs write letters as web pages, with addresses of pictures that tell who has read them;
 * here a letter is shown, searched and answered as plain text.
 */
export const letterText = (message: string): string =>
  (MARKUP.test(message) ? wordsOf(message) : message).replaceAll(ACCENTS, "$1");

const valueOf = (tag: string, name: string): string => {
  const [, quoted, single, bare] =
    new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s>]+))`, "i").exec(tag) ?? [];
  return quoted ?? single ?? bare ?? "";
};

/** Telephones send photos within the text. Logos stand there as well, but are small and say so. */
const SMALLEST_PHOTO = 200;
const PHOTO = "\fA picture, in your mailbox\f";

const isPhoto = (tag: string): boolean =>
  /^(cid|data):/i.test(valueOf(tag, "src")) &&
  ["width", "height"].every((side) => !(Number.parseInt(valueOf(tag, side), 10) < SMALLEST_PHOTO));

/** Where it leads, unless its words say so themselves. */
function addressOf(link: string, words: string): string {
  const isTold = words.trim() === "" || words.includes(link.replace(/^https?:\/\/|\/$/g, ""));
  return /^https?:/i.test(link) && !isTold ? ` (${link.trim()})` : "";
}

/** In a rate table a reader must not take one column for another: empty cells count as well. */
function rowText(row: string): string {
  const cells = row.split(CELL).map((cell) => cell.trim());
  return cells.filter(Boolean).length > 1 ? cells.join(" | ").replaceAll("  ", " ").trim() : cells.join("");
}

function wordsOf(message: string): string {
  let text = "";
  let end = "";
  let link = { address: "", start: 0 };
  let isFirstCell = true;
  // Tags stand at the odd places.
  for (const [place, piece] of message.split(TAG).entries()) {
    const name = place % 2 ? (/^<(\/?\w+)/.exec(piece)?.[1]?.toLowerCase() ?? piece) : "";
    // "<![endif]-->" ends a comment as well.
    if (end) end = name === end || (end === "-->" && piece.endsWith(end)) ? "" : end;
    else if (name === "<!--") end = "-->";
    else if (UNSEEN.has(name)) end = `/${name}`;
    else if (name === "img") text += isPhoto(piece) ? PHOTO : "";
    else if (name === "a") link = { address: valueOf(piece, "href"), start: text.length };
    else if (name === "/a") text += addressOf(link.address, text.slice(link.start));
    else if (name === "td" || name === "th") text += isFirstCell ? FIRST_CELL : CELL;
    else if (name) text += BLANKS[name] ?? (BLOCK.test(name) ? "\f" : "");
    else text += piece.replaceAll(/\s+/g, " ");
    if (/^t[dhr]$/.test(name)) isFirstCell = name === "tr";
  }
  return (
    text
      .replaceAll(/ +/g, " ")
      .replaceAll(/\f> [ \f\n]*/g, "\n> ")
      .replaceAll(/ ?\f[ \f]*/g, "\n")
      .replaceAll(/ ?\n ?/g, "\n")
      .replaceAll(/\n{3,}/g, "\n\n")
      .replaceAll(/&(#x?[\da-f]+|\w+);/gi, signOf)
      .replaceAll(/[ \n]{0,4}\uE001[ \n]{0,4}/g, CELL)
      .replaceAll(/\uE000[ \n]{0,4}/g, "")
      .replaceAll(/^.*\uE001.*$/gm, rowText)
      // Half a sign can't be stored.
      .replaceAll(/\p{Surrogate}/gu, "")
      .trim()
  );
}

/** Where mail programs begin to repeat the letter that is answered. */
const QUOTES = [
  // Not "\s": from each of a thousand empty lines it would look through all that follow.
  /^[ \t\u00A0]*>/m,
  /^On [^\n]{0,200}(?:\n[^\n]{0,200})?\bwrote:\s*$/m,
  /^[-_ ]*(?:Original Message|Forwarded message)\b/im,
  /^_{10,}\s*$/m,
  /^From: [^\n\r]*\r?\n(?:Sent|Date|To|Subject): /m,
];

/** The writer's own words in a letter, without what they answer to. */
export function ownWords(text: string): string {
  const beginnings = QUOTES.map((quote) => text.search(quote)).filter((place) => place >= 0);
  return text.slice(0, Math.min(...beginnings, text.length)).trim();
}
