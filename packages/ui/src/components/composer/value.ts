export interface ComposerTextPart {
  type: "text";
  /** With a line feed for each line break. */
  text: string;
}

export interface ComposerTokenPart {
  type: "mention" | "action";
  id: string;
  label: string;
  /** The characters that introduced it. */
  trigger: string;
  /** What the token refers to; absent or not empty. */
  kind?: string;
}

export type ComposerPart = ComposerTextPart | ComposerTokenPart;

/** A message: plain text in which tokens stand as wholes. */
export type ComposerValue = readonly ComposerPart[];

export const emptyValue: ComposerValue = [];

/** A token where only text can go. */
export const getTokenText = ({ trigger, label }: Pick<ComposerTokenPart, "trigger" | "label">): string =>
  trigger + label;

export const getComposerText = (value: ComposerValue): string =>
  value.map((part) => (part.type === "text" ? part.text : getTokenText(part))).join("");

/** Adds text to a value under construction, joined with the text before it. */
export function pushText(parts: ComposerPart[], text: string): void {
  if (!text) return;
  const last = parts.at(-1);
  if (last?.type === "text") parts[parts.length - 1] = { type: "text", text: last.text + text };
  else parts.push({ type: "text", text });
}

/** The same content without empty texts and without neighbouring ones. */
export function normalizeValue(value: ComposerValue): ComposerPart[] {
  const parts: ComposerPart[] = [];
  for (const part of value) {
    if (part.type === "text") pushText(parts, part.text);
    else parts.push(part);
  }
  return parts;
}

function equalPart(left: ComposerPart, right: ComposerPart | undefined): boolean {
  if (left === right) return true;
  if (left.type === "text") return right?.type === "text" && left.text === right.text;
  return (
    left.type === right?.type &&
    left.id === right.id &&
    left.label === right.label &&
    left.trigger === right.trigger &&
    left.kind === right.kind
  );
}

export function equalValue(left: ComposerValue, right: ComposerValue): boolean {
  if (left === right) return true;
  const [one, other] = [normalizeValue(left), normalizeValue(right)];
  return one.length === other.length && one.every((part, index) => equalPart(part, other[index]));
}
