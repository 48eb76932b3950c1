import { Extension } from "@tiptap/core";

/** What ends a line by itself. */
const BLOCKS = "p, div, h1, h2, h3, h4, h5, h6, ul, ol, pre, blockquote, table";

/** Documents have no tables; without separators the words of neighbouring cells would run together. */
function layOutTable(table: HTMLTableElement): void {
  const { ownerDocument: page } = table;
  let lines: HTMLElement | undefined;
  const parts: Node[] = [];
  if (table.caption) {
    const caption = page.createElement("p");
    caption.append(...table.caption.childNodes);
    parts.push(caption);
  }
  for (const { cells } of table.rows) {
    const texts = [...cells].map((cell) => {
      const [block, second] = cell.querySelectorAll<HTMLElement>(BLOCKS);
      if (second || block?.matches("ul, ol, table")) return undefined;
      // Word processors put a paragraph into each cell. On web pages the label may stand beside it.
      if (block?.textContent.trim() === cell.textContent.trim()) return block;
      block?.replaceWith(" ", ...block.childNodes, " ");
      return cell;
    });
    while (texts.at(-1)?.textContent.trim() === "") texts.pop();
    if (texts.length === 0) continue;
    if (texts.includes(undefined)) {
      // The table only lays out a page, as in many letters: its contents stay as they are.
      lines = undefined;
      for (const cell of cells) {
        const part = page.createElement("div");
        part.append(...cell.childNodes);
        parts.push(part);
      }
      continue;
    }
    if (lines) lines.append(page.createElement("br"));
    else parts.push((lines = page.createElement("p")));
    for (const [index, text] of texts.entries()) {
      if (index > 0) lines.append(" · ");
      lines.append(...(text?.childNodes ?? []));
    }
  }
  table.replaceWith(...parts);
}

/** Word processors write the entries of a list as paragraphs with a drawn sign, and name the level in their style. */
function buildLists(page: Document): void {
  let open: { list: HTMLElement; level: number }[] = [];
  for (const entry of page.querySelectorAll<HTMLElement>("p[style*='mso-list:']")) {
    const level = Number(/mso-list:[^;]*level(\d)/.exec(entry.getAttribute("style") ?? "")?.[1]);
    if (!level) continue;
    const sign = entry.querySelector("[style*='mso-list:Ignore']");
    const number = /^\s*\(?(\w{1,5})[.)]/.exec(sign?.textContent ?? "")?.[1];
    const kind = number ? "ol" : "ul";
    sign?.remove();
    if (entry.previousElementSibling !== open[0]?.list) open = [];
    open = open.filter((each) => each.level < level || (each.level === level && each.list.localName === kind));
    let last = open.at(-1);
    if (last?.level !== level) {
      const list = page.createElement(kind);
      // A numbered list that continues after a paragraph keeps its number.
      if (Number(number) > 1) list.setAttribute("start", String(Number(number)));
      if (last) last.list.lastElementChild?.append(list);
      else entry.before(list);
      open.push((last = { list, level }));
    }
    const item = page.createElement("li");
    item.append(...entry.childNodes);
    entry.remove();
    last.list.append(item);
  }
}

/** HTML copied from other programs, rewritten as lines and lists. */
export function readablePaste(html: string): string {
  if (!/<table|mso-list:/i.test(html)) return html;
  const page = new DOMParser().parseFromString(html, "text/html");
  // Inner ones first.
  for (const table of [...page.querySelectorAll("table")].toReversed()) layOutTable(table);
  buildLists(page);
  return page.body.innerHTML;
}

export const ReadablePaste = Extension.create({ name: "readablePaste", transformPastedHTML: readablePaste });
