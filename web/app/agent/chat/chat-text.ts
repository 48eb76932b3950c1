import type { JSONContent } from "@tiptap/core";
import type { ComposerTokenPart, ComposerValue } from "@velto/ui/composer/value";
import { badgeVariants } from "@velto/ui/components/badge";

/**
 * A loan in a chat's text, as in `[ABC-007 Jane Roe](/loans/ABC-007)`: the agent reads the key, people see the name. All
 * else is plain text.
 */
export const LOAN_LINK = /\[([^\]\n]+)\]\(\/loans\/([\w-]+)\)/g;

export const loanMentionClassName = badgeVariants({
  color: "app-blue",
  className: "inline py-0 box-decoration-clone",
});

/** A borrower's name must neither break the link nor lead to another loan. */
const inLabel = (text: string): string => text.replace(/[\]\r\n]/g, " ");

export const loanLink = (key: string, label: string): string => `[${inLabel(label)}](/loans/${key})`;

/** A loan's full label: its key, then its borrower. */
export const loanLabel = (key: string, name: string): string =>
  name && name !== key ? `${key} ${inLabel(name)}` : key;

export const chatDisplayText = (text: string): string => text.replace(LOAN_LINK, "$1");

export const chatComposerText = (value: ComposerValue): string =>
  value.map((part) => (part.type === "text" ? part.text : tokenText(part))).join("");

function tokenText({ type, kind, id, label, trigger }: ComposerTokenPart): string {
  return type === "mention" && kind === "loan" ? loanLink(id, loanLabel(id, label)) : trigger + label;
}

export function loanMentionLabel(attrs: Record<string, unknown> = {}): { loanKey: string; name: string } {
  const loanKey = typeof attrs.id === "string" ? attrs.id : "";
  const label = typeof attrs.label === "string" ? attrs.label : loanKey;
  if (label.startsWith(`${loanKey} `)) return { loanKey, name: label.slice(loanKey.length + 1) };
  return { loanKey, name: label === loanKey ? "" : label };
}

/** The text as an editor's document: a paragraph for each line, loans as mentions. */
export const chatEditorContent = (text: string): JSONContent => ({
  type: "doc",
  content: text.split(/\r?\n/).map((line) => ({ type: "paragraph", ...(line && { content: lineContent(line) }) })),
});

function lineContent(line: string): JSONContent[] {
  const nodes: JSONContent[] = [];
  let end = 0;
  const pushText = (text: string) => text && nodes.push({ type: "text", text });
  for (const { 0: link, 1: label, 2: id, index } of line.matchAll(LOAN_LINK)) {
    pushText(line.slice(end, index));
    nodes.push({ type: "mention", attrs: { id, label } });
    end = index + link.length;
  }
  pushText(line.slice(end));
  return nodes;
}

export function chatComposerValue(text: string): ComposerValue {
  const paragraphs = chatEditorContent(text).content ?? [];
  return paragraphs.flatMap(({ content = [] }, index) => [
    ...(index > 0 ? [{ type: "text" as const, text: "\n" }] : []),
    ...content.map((node) => {
      if (node.type === "text") return { type: "text" as const, text: node.text ?? "" };
      const { loanKey, name } = loanMentionLabel(node.attrs);
      return { type: "mention" as const, id: loanKey, kind: "loan", label: name || loanKey, trigger: "@" };
    }),
  ]);
}
