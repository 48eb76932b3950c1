import type { EditorState, Transaction } from "@tiptap/pm/state";
import { isGenerationId } from "@velto/sequences/generation-token";

type Steps = readonly Pick<Transaction, "mapping">[];

/** Positions of the earlier document's passages in the present one, by id. */
function keptPlaces(state: EditorState, previous: EditorState | undefined, transactions: Steps): Map<string, number> {
  const places = new Map<string, number>();
  previous?.doc.descendants((node, position) => {
    const { id } = node.attrs;
    if (node.type.name !== "generation" || !isGenerationId(id)) return;
    const place = transactions.reduce((at, { mapping }) => mapping.map(at), position);
    const now = place <= state.doc.content.size ? state.doc.nodeAt(place) : null;
    if (now?.type.name === "generation" && now.attrs.id === id) places.set(id, place);
  });
  return places;
}

/** A copied passage gets a new id; the original keeps its own. */
export function assignGenerationIds(
  state: EditorState,
  previousState?: EditorState,
  transactions: Steps = [],
): Transaction | undefined {
  const kept = keptPlaces(state, previousState, transactions);
  const seen = new Set<unknown>();
  const { tr } = state;
  state.doc.descendants((node, position) => {
    if (node.type.name !== "generation") return;
    const { id } = node.attrs as { id: unknown };
    const isCopy = typeof id === "string" && kept.has(id) && kept.get(id) !== position;
    const isRight = isGenerationId(id) && !seen.has(id) && !isCopy;
    const next = isRight ? id : crypto.randomUUID();
    if (!isRight) tr.setNodeMarkup(position, undefined, { ...node.attrs, id: next }, node.marks);
    seen.add(next);
  });
  return tr.docChanged ? tr : undefined;
}
