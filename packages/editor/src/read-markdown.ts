import type { Extensions, JSONContent } from "@tiptap/core";
import { MarkdownManager } from "@tiptap/markdown";

/**
 * The document that a Markdown text describes. Markup in it stays text: read as such it would be built in the page, where
 * a picture calls a stranger's server before anybody has decided to show it.
 */
export function readMarkdown(markdown: string, extensions: Extensions): JSONContent {
  const manager = new MarkdownManager({ extensions });
  manager.instance.use({ tokenizer: { html: () => undefined, tag: () => undefined } });
  return manager.parse(markdown);
}
