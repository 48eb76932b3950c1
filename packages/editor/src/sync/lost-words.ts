import type { EditorState, Transaction } from "@tiptap/pm/state";
import { Mapping, type Step } from "@tiptap/pm/transform";
import { sendableSteps } from "prosemirror-collab";

/**
 * The ranges of the final document that hold text inserted by these steps, from top to bottom, with neighbours joined.
 */
function insertedRanges(steps: readonly Step[], isLost: (index: number) => boolean) {
  const maps = steps.map((step) => step.getMap());
  const inserted: { from: number; to: number }[] = [];
  for (const [index, map] of maps.entries()) {
    if (!isLost(index)) continue;
    const later = new Mapping(maps.slice(index + 1));
    map.forEach((_from, _to, start, end) => inserted.push({ from: later.map(start, 1), to: later.map(end, -1) }));
  }
  const ranges: typeof inserted = [];
  // A word inserted later may lie between earlier ones, or within a pasted text.
  for (const { from, to } of inserted.toSorted((one, other) => one.from - other.from)) {
    const last = ranges.at(-1);
    if (last && from <= last.to) last.to = Math.max(last.to, to);
    else if (from < to) ranges.push({ from, to });
  }
  return ranges;
}

/**
 * Restores what a member wrote offline into a paragraph that a colleague has deleted meanwhile. A few letters typed at
 * the moment of the deletion go with the paragraph.
 */
export function restoreLostWords(
  before: EditorState,
  after: EditorState,
  { mapping }: Transaction,
  confirmed: number,
): Transaction | undefined {
  const own = sendableSteps(before);
  const kept = sendableSteps(after);
  if (!own || own.steps.length - confirmed === (kept?.steps.length ?? 0)) return;
  const origins = new Set(kept?.origins);
  const isLost = (index: number) => index >= confirmed && !origins.has(own.origins[index]!);
  const change = after.tr;
  for (const { from, to } of insertedRanges(own.steps, isLost)) {
    const words = before.doc.textBetween(from, to, " ", " ").trim();
    if (!/\S\s+\S/.test(words)) continue;
    const place = change.doc.resolve(change.mapping.map(mapping.map(from)));
    const paragraph = after.schema.nodes.paragraph!.create(null, after.schema.text(words));
    change.insert(place.depth > 0 ? place.after(1) : place.pos, paragraph);
  }
  return change.docChanged ? change : undefined;
}

/** Text in the document that hasn't reached the server. */
export function unsentWords(state: EditorState): string {
  const ranges = insertedRanges(sendableSteps(state)?.steps ?? [], () => true);
  return ranges
    .map(({ from, to }) => state.doc.textBetween(from, to, "\n", " "))
    .join("\n")
    .trim();
}
