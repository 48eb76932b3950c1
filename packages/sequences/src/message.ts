import {
  formatTemplateTagValue,
  getTemplateTagField,
  hasUnresolvedSmsTemplate,
} from "@velto/definitions/template-tags";
import { RuleError } from "@velto/utils/rule-error";
import { isGenerationId } from "./generation-token";
import { normalizeSequenceTextInput, type SequenceLoanContext, type SequenceTextInput } from "./sequence-text";

// How the message of a step becomes a text. The preview fills it for a sample loan, sending for a real one.

export interface MessageNode {
  type?: string;
  attrs?: Record<string, unknown>;
  marks?: { type: string; attrs?: Record<string, unknown> }[];
  content?: MessageNode[];
  text?: string;
}

export type Channel = SequenceTextInput["channel"];

const isNode = (value: unknown): value is MessageNode =>
  typeof value === "object" && value !== null && (value as MessageNode).type === "doc";

/** The document of a stored message. What older systems stored as plain text is one paragraph. */
export function parseMessage(body: string): MessageNode {
  try {
    const value: unknown = JSON.parse(body);
    if (isNode(value)) return value;
  } catch {
    // Read as plain text.
  }
  return { type: "doc", content: [{ type: "paragraph", ...(body && { content: [{ type: "text", text: body }] }) }] };
}

const textOf = (value: unknown) => (typeof value === "string" ? value : "");

/** What is known of the loan under the tag's field, else the tag's own fallback. */
export function tagText(attrs: Record<string, unknown> | undefined, loan: SequenceLoanContext): string {
  const known = getTemplateTagField(textOf(attrs?.id));
  const value = known && Object.hasOwn(loan, known.id) ? loan[known.id] : undefined;
  return formatTemplateTagValue(value, known?.format ?? "text", textOf(attrs?.fallback));
}

const LINES = new Set(["paragraph", "heading", "listItem", "codeBlock", "blockquote"]);

/** The instructions of a passage, with this loan's facts in place of the tags. */
export function promptText(node: unknown, loan: SequenceLoanContext): string {
  if (typeof node !== "object" || node === null) return "";
  const { type = "", text = "", attrs, content = [] } = node as MessageNode;
  if (type === "text") return text;
  if (type === "templateTag") return tagText(attrs, loan);
  if (type === "hardBreak") return "\n";
  const joined = content.map((child) => promptText(child, loan)).join("");
  if (type === "doc") return joined.trim();
  return LINES.has(type) ? `${joined.trimEnd()}\n` : joined;
}

/** The ids of all tags in a message, also of those in the instructions for its passages. */
export function tagsIn({ type, attrs, content = [] }: MessageNode): string[] {
  const prompt = type === "generation" && isNode(attrs?.prompt) ? tagsIn(attrs.prompt) : [];
  return [...(type === "templateTag" ? [textOf(attrs?.id)] : []), ...prompt, ...content.flatMap(tagsIn)];
}

export interface Generation {
  id: string;
  input: SequenceTextInput;
}

interface Occasion {
  channel: Channel;
  subject?: string;
  loan: SequenceLoanContext;
}

const PLACEHOLDER = "[[generated text]]";

/** Gives each passage that is still to be written an id of its own, and says what to ask for it. */
export function findGenerations(
  content: MessageNode,
  { channel, subject, loan }: Occasion,
): { content: MessageNode; generations: Generation[] } {
  const slots: { id: string; prompt: string; start: number; end: number }[] = [];
  let message = "";
  const walk = (node: MessageNode): MessageNode => {
    const { type = "", text = "", attrs } = node;
    if (type === "text") message += text;
    else if (type === "hardBreak") message += "\n";
    else if (type === "templateTag") message += tagText(attrs, loan);
    else if (type === "generation") {
      const isFree = isGenerationId(attrs?.id) && slots.every(({ id }) => id !== attrs?.id);
      const id = isFree ? (attrs?.id as string) : `preview-generation:${slots.length}`;
      const start = message.length;
      message += PLACEHOLDER;
      slots.push({ id, prompt: promptText(attrs?.prompt, loan).trim(), start, end: message.length });
      return { ...node, attrs: { ...attrs, id } };
    } else {
      const children = node.content?.map(walk);
      if (LINES.has(type)) message += "\n";
      return children ? { ...node, content: children } : node;
    }
    return node;
  };
  const prepared = walk(content);
  const generations = slots
    .filter(({ prompt }) => prompt)
    .map(({ id, prompt, start, end }) => {
      const around = { before: message.slice(0, start).trimStart(), after: message.slice(end).trimEnd() };
      const topic = channel === "email" && subject ? { subject } : {};
      return {
        id,
        input: normalizeSequenceTextInput({ channel, loanContext: loan, message: { ...around, ...topic }, prompt }),
      };
    });
  return { content: prepared, generations };
}

interface Filling {
  loan: SequenceLoanContext;
  /** The passages that could be written, by their ids. */
  texts: ReadonlyMap<string, string>;
  /** Messages of an older system may have gaps. */
  allowEmpty?: boolean;
}

/** The model couldn't write the passage now; a later try may succeed. */
export class UnwrittenPassage extends RuleError {}

/** The message with words in place of all tags. Fails when it would greet a borrower without a name. */
export function fillMessage(content: MessageNode, { loan, texts, allowEmpty = false }: Filling): MessageNode {
  const fill = (node: MessageNode): MessageNode[] => {
    const { type, attrs, marks } = node;
    if (type !== "templateTag" && type !== "generation")
      return [node.content ? { ...node, content: node.content.flatMap(fill) } : node];
    const isTag = type === "templateTag";
    const text = isTag ? tagText(attrs, loan) : (texts.get(textOf(attrs?.id)) ?? textOf(attrs?.fallback));
    if (text.trim()) return [{ type: "text", text, ...(marks && { marks }) }];
    if (allowEmpty) return [];
    if (!isTag) throw new UnwrittenPassage("A part of the message couldn't be written, and it has no fallback.");
    const name = textOf(attrs?.label) || textOf(attrs?.id) || "a field";
    throw new RuleError(`The loan has no value for “${name}”.`);
  };
  return fill(content)[0]!;
}

const MARKERS: Record<string, (index: number, item: MessageNode) => string> = {
  bulletList: () => "• ",
  orderedList: (index) => `${index + 1}. `,
  taskList: (_index, { attrs }) => (attrs?.checked ? "[x] " : "[ ] "),
};

const indented = (text: string, first: string, others = " ".repeat(first.length)) =>
  text
    .split("\n")
    .map((line, index) => (index === 0 ? first : others) + line)
    .join("\n");

function inlineText({ type, text = "", marks = [] }: MessageNode): string {
  if (type === "hardBreak") return "\n";
  const address = textOf(marks.find((mark) => mark.type === "link")?.attrs?.href);
  return address && address !== text && !address.endsWith(text) ? `${text} (${address})` : text;
}

const isInline = ({ type }: MessageNode) => type === "text" || type === "hardBreak";

function blockText(node: MessageNode, gap: string): string {
  const { type = "", content = [] } = node;
  if (type === "horizontalRule") return "---";
  const marker = MARKERS[type];
  if (marker) return content.map((item, index) => indented(blockText(item, "\n"), marker(index, item))).join("\n");
  if (content.every(isInline)) return content.map(inlineText).join("");
  const inner = content.map((child) => blockText(child, gap)).join(gap);
  return type === "blockquote" ? indented(inner, "> ", "> ") : inner;
}

/** A member may have typed a tag by hand. Its braces mean nothing to a borrower. */
export function refuseOpenTags(text: string): void {
  if (hasUnresolvedSmsTemplate(text)) throw new RuleError("A field of the message isn't filled in.");
}

/** A filled message as it is sent. */
export function messageText(content: MessageNode, channel: Channel): string {
  const text = blockText(content, channel === "email" ? "\n\n" : "\n")
    .replaceAll(/\n{3,}/g, "\n\n")
    .trim();
  if (!text) throw new RuleError("The message has no text.");
  refuseOpenTags(text);
  return text;
}
