import { createToken, placeCaretAfterToken, selectionIn, tokenAround } from "./field";

export interface ComposerItem {
  id: string;
  label: string;
  /** Without it a mention. */
  type?: "mention" | "action";
  kind?: string;
  disabled?: boolean;
}

export interface ComposerTrigger<Item extends ComposerItem = ComposerItem> {
  character: string;
  items: readonly Item[];
  /** Without it the labels that contain the typed text; null for items that the caller has searched itself. */
  filter?: ((item: Item, text: string) => boolean) | null;
  /** The text for which the items were found: those for an older one aren't shown. */
  itemsFor?: string;
  status?: "ready" | "loading" | "error";
}

interface FoundQuery {
  character: string;
  start: number;
  /** After the word around the caret. */
  end: number;
  text: string;
}

/** The word being typed after a trigger. */
export interface ComposerQuery extends FoundQuery {
  /** Changes with every move of the caret. */
  key: string;
  node: Text;
}

const TYPED = /^[\p{L}\p{M}\p{N}\p{Zs}_.'’-]*$/u;
const REST_OF_WORD = /^[\p{L}\p{M}\p{N}_.'’-]*/u;

export function getComposerQuery(text: string, caret: number, triggers: readonly string[]): FoundQuery | undefined {
  let start = -1;
  let character = "";
  for (const trigger of triggers) {
    if (!trigger || trigger.length > caret) continue;
    const found = text.lastIndexOf(trigger, caret - trigger.length);
    if (found > start) [start, character] = [found, trigger];
  }
  if (start < 0 || (start > 0 && !/\s/.test(text[start - 1]!))) return;
  const typed = text.slice(start + character.length, caret);
  if (/^\s/.test(typed) || !TYPED.test(typed)) return;
  const rest = REST_OF_WORD.exec(text.slice(caret))![0];
  return {
    character,
    start,
    end: caret + rest.length,
    text: (typed + rest).replace(/\p{Zs}+/gu, " ").trim(),
  };
}

/** One text node around the caret: editing leaves several behind. */
function joinTexts(node: Text, selection: Selection): void {
  let offset = selection.anchorOffset;
  const { length } = node;
  for (let before = node.previousSibling; before instanceof Text; before = node.previousSibling) {
    offset += before.length;
    node.insertData(0, before.data);
    before.remove();
  }
  for (let after = node.nextSibling; after instanceof Text; after = node.nextSibling) {
    node.appendData(after.data);
    after.remove();
  }
  if (node.length !== length) selection.collapse(node, offset);
}

export function currentQuery(
  field: HTMLElement,
  triggers: readonly Pick<ComposerTrigger, "character">[],
): ComposerQuery | undefined {
  const selection = selectionIn(field);
  const node = selection?.anchorNode;
  if (!selection?.isCollapsed || !(node instanceof Text) || tokenAround(node, field)) return;
  joinTexts(node, selection);
  const caret = selection.anchorOffset;
  const characters = triggers.map(({ character }) => character);
  const query = getComposerQuery(node.data, caret, characters);
  if (!query) return;
  // Right after a token, a trigger begins no word.
  const before = node.previousSibling?.textContent;
  if (query.start === 0 && before && !/\s$/.test(before)) return;
  return { ...query, node, key: [query.character, query.start, caret, query.text].join(":") };
}

export function getFilteredItems<Item extends ComposerItem>(
  trigger: ComposerTrigger<Item> | undefined,
  query: ComposerQuery | undefined,
  defaultFilter: (label: string, text: string) => boolean,
): readonly Item[] {
  if (!trigger || !query || (trigger.status ?? "ready") !== "ready") return [];
  const { items, itemsFor, filter } = trigger;
  if (itemsFor !== undefined && itemsFor !== query.text) return [];
  if (filter === null) return items;
  return items.filter((item) => (filter ? filter(item, query.text) : defaultFilter(item.label, query.text)));
}

export const hasVisibleItems = (
  trigger: Pick<ComposerTrigger, "status"> | undefined,
  items: readonly ComposerItem[],
): boolean => trigger !== undefined && (items.length > 0 || trigger.status === "loading" || trigger.status === "error");

/** Puts a token in place of the query, and the caret behind the blank after it. */
export function insertItem(field: HTMLElement, query: ComposerQuery, item: ComposerItem): void {
  const { character: trigger, node, start, end } = query;
  const { id, label, type = "mention", kind } = item;
  const rest = node.data.slice(end);
  const after = document.createTextNode(/^\s/.test(rest) ? rest : ` ${rest}`);
  node.deleteData(start, node.length - start);
  node.after(createToken({ type, id, label, trigger, ...(kind && { kind }) }), after);
  field.focus({ preventScroll: true });
  const selection = document.getSelection();
  selection?.collapse(after, 0);
  if (selection) placeCaretAfterToken(field, selection);
}

export function removeQuery(field: HTMLElement, { node, start, end }: ComposerQuery): void {
  node.deleteData(start, end - start);
  field.focus({ preventScroll: true });
  document.getSelection()?.collapse(node, start);
}
