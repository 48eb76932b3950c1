import type { Extensions, JSONContent } from "@tiptap/core";
import type { EmojiOptions } from "@tiptap/extension-emoji";
import { MarkdownManager } from "@tiptap/markdown";

/**
 * The document that a Markdown text describes. HTML in it stays text: parsed as HTML, a picture would be loaded from
 * its server before anybody has decided to show it.
 */
export function readMarkdown(markdown: string, extensions: Extensions): JSONContent {
  const manager = new MarkdownManager({ extensions });
  const { prototype: usual } = manager.instance.Tokenizer;
  manager.instance.use({
    tokenizer: {
      html: () => undefined,
      tag: () => undefined,
      /** Documents have no tables, but assistants write notes with tables: each row becomes a line. */
      table(source) {
        const table = usual.table.call(this, source);
        if (!table) return undefined;
        const lines = [table.header, ...table.rows].map((cells, row) => {
          const line = cells.map(({ text }) => text.trim()).join(" · ");
          return row === 0 && line.trim() ? `**${line}**` : line;
        });
        const text = lines.join("  \n");
        return { type: "paragraph", raw: table.raw, text, tokens: this.lexer.inline(text) } as never;
      },
    },
  });
  return withEmoticons(manager.parse(markdown), extensions);
}

/** The editor replaces typed emoticons itself; here they come with the whole text. */
function withEmoticons(document: JSONContent, extensions: Extensions): JSONContent {
  const { enableEmoticons, emojis = [] } = (extensions.find(({ name }) => name === "emoji")?.options ??
    {}) as Partial<EmojiOptions>;
  if (!enableEmoticons) return document;
  const names = new Map(emojis.flatMap(({ name, emoticons = [] }) => emoticons.map((each) => [each, name] as const)));
  const escaped = [...names.keys()].map((each) => each.replace(/[.*+?^${}()|[\]\\/]/g, "\\$&"));
  const known = new RegExp(`(?<=^|\\s)(${escaped.join("|")})(?=\\s|$)`);
  const convert = (node: JSONContent): JSONContent[] => {
    if (node.type === "codeBlock" || node.marks?.some(({ type }) => type === "code")) return [node];
    if (node.type !== "text") return [{ ...node, ...(node.content && { content: node.content.flatMap(convert) }) }];
    return (node.text ?? "")
      .split(known)
      .filter(Boolean)
      .map((text) =>
        names.has(text) ? { type: "emoji", attrs: { name: names.get(text) }, ...marksOf(node) } : { ...node, text },
      );
  };
  return { ...document, content: document.content?.flatMap(convert) ?? [] };
}

const marksOf = ({ marks }: JSONContent) => (marks ? { marks } : {});
