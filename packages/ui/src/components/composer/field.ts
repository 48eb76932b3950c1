import {
  type ComposerPart,
  type ComposerTokenPart,
  type ComposerValue,
  getComposerText,
  getTokenText,
  normalizeValue,
  pushText,
} from "./value";

/** Offsets into the text of a value, in UTF-16 units. */
export interface ComposerSelection {
  anchor: number;
  focus: number;
}

/** Where a caret can stand. */
interface Place {
  node: Node;
  offset: number;
}

const TOKEN = "[data-composer-token]";

const isTextarea = (field: Node): field is HTMLTextAreaElement => field instanceof HTMLTextAreaElement;
const isBlock = (node: Node | null) => node !== null && /^(DIV|P)$/.test(node.nodeName);

/** What was read of a token, which never changes: each key asks for all of them several times. */
const tokens = new WeakMap<HTMLElement, ComposerTokenPart>();

function readToken(element: HTMLElement): ComposerTokenPart | undefined {
  const known = tokens.get(element);
  if (known) return known;
  const { composerToken: type, id = "", label = "", trigger = "@", kind } = element.dataset;
  if (type !== "mention" && type !== "action") return;
  const token = { type, id, label, trigger, ...(kind && { kind }) } as const;
  tokens.set(element, token);
  return token;
}

export const readTokenElement = (element: HTMLElement | null): ComposerTokenPart | undefined =>
  element ? readToken(element) : undefined;

function readChildren(parent: Node, ignoreTrailingPlaceholder: boolean, parts: ComposerPart[]): void {
  for (const node of parent.childNodes) {
    if (node instanceof Text) pushText(parts, node.data);
    if (!(node instanceof HTMLElement)) continue;
    const token = readToken(node);
    if (token) parts.push(token);
    else if (node instanceof HTMLBRElement) {
      const isPlaceholder = ignoreTrailingPlaceholder && node === parent.lastChild;
      if (!isPlaceholder && node.dataset.composerPlaceholder === undefined) pushText(parts, "\n");
    } else {
      const { previousSibling, nextSibling } = node;
      if (isBlock(node) && previousSibling && previousSibling.nodeName !== "BR") pushText(parts, "\n");
      readChildren(node, ignoreTrailingPlaceholder, parts);
      if (isBlock(node) && nextSibling && !isBlock(nextSibling)) pushText(parts, "\n");
    }
  }
}

/** What a field, or a detached copy of a part of it, holds. */
export function readValue(field: Node, ignoreTrailingPlaceholder = true): ComposerPart[] {
  const parts: ComposerPart[] = [];
  if (isTextarea(field)) pushText(parts, field.value);
  else readChildren(field, ignoreTrailingPlaceholder, parts);
  return parts;
}

/** The token in the field: its plain text until a drawn one takes the place. */
export function createToken({ type, id, label, trigger, kind }: ComposerTokenPart): HTMLElement {
  const token = document.createElement("span");
  token.contentEditable = "false";
  Object.assign(token.dataset, { composerToken: type, id, label, trigger, ...(kind && { kind }) });
  const fallback = document.createElement("span");
  fallback.dataset.slot = "composer-token-fallback";
  fallback.textContent = getTokenText({ trigger, label });
  const renderer = document.createElement("span");
  renderer.dataset.slot = "composer-token-renderer";
  token.append(fallback, renderer);
  return token;
}

const PLACEHOLDER = "[data-composer-placeholder]";

function createPlaceholder(tag: "br" | "span"): HTMLElement {
  const placeholder = document.createElement(tag);
  placeholder.dataset.composerPlaceholder = "";
  return placeholder;
}

const endsLine = (node: Node | null) => node instanceof Text && node.data.endsWith("\n");
const isToken = (node: Node | null) => node instanceof Element && node.matches(TOKEN);

const isUseful = (placeholder: Element) =>
  endsLine(placeholder.previousSibling) &&
  !placeholder.firstChild &&
  (placeholder instanceof HTMLBRElement ? !placeholder.nextSibling : isToken(placeholder.nextSibling));

/**
 * Browsers show no caret on an empty last line, nor before a token that begins a line, unless an element stands there.
 * True when something had to change, which may move the selection.
 */
export function keepCaretPlaces(field: HTMLElement): boolean {
  const empty = [...field.childNodes].filter((node) => node instanceof Text && !node.data);
  for (const node of empty) node.remove();
  const useless = [...field.querySelectorAll(PLACEHOLDER)].filter((placeholder) => !isUseful(placeholder));
  // An input method may have written into one.
  for (const placeholder of useless) placeholder.replaceWith(...placeholder.childNodes);
  const missing = [...field.querySelectorAll(TOKEN)].filter(({ previousSibling }) => endsLine(previousSibling));
  for (const token of missing) token.before(createPlaceholder("span"));
  const isOpen = endsLine(field.lastChild);
  if (isOpen) field.append(createPlaceholder("br"));
  return isOpen || empty.length + useless.length + missing.length > 0;
}

export function writeValue(field: HTMLElement, value: ComposerValue): void {
  if (isTextarea(field)) {
    field.value = getComposerText(value);
    return;
  }
  field.replaceChildren(...normalizeValue(value).map((part) => (part.type === "text" ? part.text : createToken(part))));
  keepCaretPlaces(field);
}

/** The document's selection, when both its ends lie in the field. */
export function selectionIn(field: HTMLElement): (Selection & { anchorNode: Node; focusNode: Node }) | undefined {
  const selection = document.getSelection();
  if (!selection?.rangeCount || !field.contains(selection.anchorNode) || !field.contains(selection.focusNode)) return;
  return selection as Selection & { anchorNode: Node; focusNode: Node };
}

/** The text at a place, made where there is none: whole texts are quicker to read than many pieces. */
function textAt(
  field: HTMLElement,
  { startContainer: parent, startOffset: offset }: Range,
): { node: Text; at: number } {
  if (parent instanceof Text) return { node: parent, at: offset };
  const after = parent === field ? (field.childNodes[offset] ?? null) : (parent as ChildNode);
  const before = after ? after.previousSibling : field.lastChild;
  if (before instanceof Text) return { node: before, at: before.length };
  if (after instanceof Text) return { node: after, at: 0 };
  const node = document.createTextNode("");
  field.insertBefore(node, after);
  return { node, at: 0 };
}

/** Puts text in place of the selection, and the caret behind it. */
export function insertPlainText(field: HTMLElement, text: string): void {
  const selection = selectionIn(field);
  if (!selection) return;
  const range = selection.getRangeAt(0);
  range.deleteContents();
  const plain = text.replace(/\r\n?/g, "\n");
  const { node, at } = textAt(field, range);
  node.insertData(at, plain);
  selection.collapse(node, at + plain.length);
}

/** Browsers scroll to the caret for what they put into the field themselves. */
export function showCaret(field: HTMLElement): void {
  const area = field.closest("[data-slot=scroll-area-viewport]");
  const range = selectionIn(field)?.getRangeAt(0).cloneRange();
  if (!area || !range) return;
  // On an empty line the caret has no place of its own, but what follows has.
  if (range.getClientRects().length === 0) range.setEnd(field, field.childNodes.length);
  const [caret] = range.getClientRects();
  if (!caret) return;
  const { top, bottom } = area.getBoundingClientRect();
  area.scrollTop += Math.max(0, caret.bottom - bottom) + Math.min(0, caret.top - top);
}

export const tokenAround = (node: Node, field: HTMLElement): HTMLElement | null => {
  const token = (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>(TOKEN) ?? null;
  return token && field.contains(token) ? token : null;
};

const afterNode = (node: Node): Place => ({
  node: node.parentNode!,
  offset: [...node.parentNode!.childNodes].indexOf(node as ChildNode) + 1,
});

const beginsWithBlank = (node: Node | null | undefined): node is Text => node instanceof Text && /^\s/.test(node.data);

/** Moves the caret out of a token, and past the blank that follows. */
export function placeCaretAfterToken(field: HTMLElement, selection: Selection): void {
  const { anchorNode: node, anchorOffset: offset } = selection;
  if (!node || !selection.isCollapsed) return;
  const token = tokenAround(node, field);
  if (token) {
    const place = beginsWithBlank(token.nextSibling) ? { node: token.nextSibling, offset: 1 } : afterNode(token);
    selection.collapse(place.node, place.offset);
  } else if (node instanceof Text) {
    if (/^\s/.test(node.data.slice(offset))) selection.collapse(node, offset + 1);
  } else {
    const next = node.childNodes[offset];
    if (beginsWithBlank(next)) selection.collapse(next, 1);
  }
}

/** Keeps a selection from beginning or ending inside a token, as a click or a drag leaves it. */
export function keepOutOfTokens(field: HTMLElement): void {
  const selection = selectionIn(field);
  if (!selection) return;
  const { anchorNode, anchorOffset, focusNode, focusOffset, isCollapsed } = selection;
  const [from, to] = [tokenAround(anchorNode, field), tokenAround(focusNode, field)];
  if (!from && !to) return;
  if (isCollapsed) return placeCaretAfterToken(field, selection);
  const isBackward = selection.direction === "backward";
  const outside = (token: HTMLElement, isEnd: boolean): Place => {
    const place = afterNode(token);
    return isEnd ? place : { ...place, offset: place.offset - 1 };
  };
  const anchor = from ? outside(from, isBackward) : { node: anchorNode, offset: anchorOffset };
  const focus = to ? outside(to, !isBackward) : { node: focusNode, offset: focusOffset };
  selection.setBaseAndExtent(anchor.node, anchor.offset, focus.node, focus.offset);
}

/** Of a text or a token; nothing for what only foreign content brings. */
function lengthOf(node: Node): number | undefined {
  if (node instanceof Text) return node.length;
  const token = node instanceof HTMLElement ? readToken(node) : undefined;
  return token && getTokenText(token).length;
}

function textOffset(field: HTMLElement, node: Node, offset: number): number {
  if (node.parentNode === field && node instanceof Text) {
    let length: number | undefined = offset;
    for (let each = node.previousSibling; each && length !== undefined; each = each.previousSibling) {
      const before = lengthOf(each);
      length = before === undefined ? undefined : length + before;
    }
    if (length !== undefined) return length;
  }
  const range = document.createRange();
  range.selectNodeContents(field);
  range.setEnd(node, offset);
  return getComposerText(readValue(range.cloneContents(), false)).length;
}

/** Where the selection stands, or nothing while it is elsewhere. */
export function readSelection(field: HTMLElement): ComposerSelection | null {
  if (isTextarea(field)) {
    if (document.activeElement !== field) return null;
    const { selectionStart: start, selectionEnd: end } = field;
    return field.selectionDirection === "backward" ? { anchor: end, focus: start } : { anchor: start, focus: end };
  }
  const selection = selectionIn(field);
  if (!selection) return null;
  const anchor = textOffset(field, selection.anchorNode, selection.anchorOffset);
  return {
    anchor,
    focus: selection.isCollapsed ? anchor : textOffset(field, selection.focusNode, selection.focusOffset),
  };
}

function placeAt(field: HTMLElement, offset: number): Place {
  let left = offset;
  for (const [index, node] of field.childNodes.entries()) {
    const length = lengthOf(node) ?? node.textContent?.length ?? 0;
    if (left <= length)
      return node instanceof Text ? { node, offset: left } : { node: field, offset: left === 0 ? index : index + 1 };
    left -= length;
  }
  return { node: field, offset: field.childNodes.length };
}

export function restoreSelection(field: HTMLElement, selection: ComposerSelection | null): void {
  if (!selection) return;
  const { anchor, focus } = selection;
  if (isTextarea(field)) {
    const direction = anchor > focus ? "backward" : "forward";
    field.setSelectionRange(Math.min(anchor, focus), Math.max(anchor, focus), direction);
    return;
  }
  const [from, to] = [placeAt(field, anchor), placeAt(field, focus)];
  document.getSelection()?.setBaseAndExtent(from.node, from.offset, to.node, to.offset);
}

/** Focuses the field with the caret behind its text. Browsers put it before the text. */
export function focusAtEnd(field: HTMLElement): void {
  const hadCaret = selectionIn(field) !== undefined;
  field.focus({ preventScroll: true });
  if (hadCaret || isTextarea(field)) return;
  const end = getComposerText(readValue(field)).length;
  restoreSelection(field, { anchor: end, focus: end });
}
