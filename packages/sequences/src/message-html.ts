import { escapeMarkup } from "@velto/utils/escape-markup";
import type { MessageNode } from "./message";

// A formatted letter for mail programs. Programs that show plain text get `messageText`.

const MARKS: Record<string, string> = { bold: "strong", italic: "em", underline: "u", strike: "s", code: "code" };

const BLOCKS: Record<string, string> = {
  paragraph: "p",
  blockquote: "blockquote",
  bulletList: "ul",
  orderedList: "ol",
  listItem: "li",
  taskList: "ul",
  taskItem: "li",
  codeBlock: "pre",
  detailsSummary: "p",
};

const isSafe = (address: unknown): address is string =>
  typeof address === "string" && /^(https?:|mailto:|tel:)/i.test(address);

const marked = (html: string, { type, attrs }: NonNullable<MessageNode["marks"]>[number]): string => {
  if (type === "link") return isSafe(attrs?.href) ? `<a href="${escapeMarkup(attrs.href)}">${html}</a>` : html;
  const name = Object.hasOwn(MARKS, type) ? MARKS[type] : undefined;
  return name ? `<${name}>${html}</${name}>` : html;
};

function nodeHtml({ type = "", text = "", marks = [], attrs, content = [] }: MessageNode): string {
  if (type === "text") return marks.reduce(marked, escapeMarkup(text).replaceAll("\n", "<br>"));
  if (type === "hardBreak") return "<br>";
  if (type === "horizontalRule") return "<hr>";
  const inner = content.map(nodeHtml).join("");
  if (type === "heading") return `<h${Number(attrs?.level) || 1}>${inner}</h${Number(attrs?.level) || 1}>`;
  const name = Object.hasOwn(BLOCKS, type) ? BLOCKS[type] : undefined;
  const mark = type === "taskItem" ? (attrs?.checked ? "☑ " : "☐ ") : "";
  return name ? `<${name}>${mark}${inner || "<br>"}</${name}>` : inner;
}

const PLAIN = new Set(["doc", "paragraph", "text", "hardBreak"]);

const isFormatted = ({ type = "", marks = [], content = [] }: MessageNode): boolean =>
  !PLAIN.has(type) || marks.length > 0 || content.some(isFormatted);

/** Undefined when the letter has no formatting beyond plain text. */
export const messageHtml = (content: MessageNode): string | undefined =>
  isFormatted(content) ? nodeHtml(content) : undefined;
