import {
  type ComposerSelection,
  insertPlainText,
  keepCaretPlaces,
  keepOutOfTokens,
  readSelection,
  readValue,
  restoreSelection,
  selectionIn,
  showCaret,
  tokenAround,
  writeValue,
} from "./field";
import { EditHistory, type PendingInput } from "./history";
import {
  type ComposerItem,
  type ComposerQuery,
  type ComposerTrigger,
  currentQuery,
  insertItem,
  removeQuery,
} from "./query";
import { type ComposerValue, equalValue, getComposerText } from "./value";

export type ChangeReason = "input" | "selection" | "history" | "reset";

export interface EngineOptions {
  value: ComposerValue;
  onValueChange: (value: ComposerValue, details: { reason: ChangeReason }) => void;
  onAction: (item: ComposerItem) => void;
  triggers: readonly Pick<ComposerTrigger, "character">[];
  disabled: boolean;
  readOnly: boolean;
}

/** What a drawing of the composer shows beside the value. */
export interface EngineView {
  field: HTMLElement | null;
  isComposing: boolean;
  query: ComposerQuery | undefined;
  /** Where tokens are drawn, in their order. */
  tokenHosts: readonly HTMLElement[];
}

export const isPlain = (field: HTMLElement | null): boolean => field instanceof HTMLTextAreaElement;

/** Whole tokens, where a range touches them. */
function withTokens(
  field: HTMLElement,
  { startContainer, startOffset, endContainer, endOffset }: AbstractRange,
): Range {
  const range = document.createRange();
  const [first, last] = [tokenAround(startContainer, field), tokenAround(endContainer, field)];
  if (first) range.setStartBefore(first);
  else range.setStart(startContainer, startOffset);
  if (last) range.setEndAfter(last);
  else range.setEnd(endContainer, endOffset);
  return range;
}

/**
 * One editable field, its value, its history and the word that asks for suggestions. It lives outside of rendering:
 * events arrive faster than drawings.
 */
export class ComposerEngine {
  readonly history = new EditHistory();
  #options: EngineOptions;
  #draw: (view: EngineView) => void;
  #view: EngineView = { field: null, isComposing: false, query: undefined, tokenHosts: [] };
  #pending: PendingInput | null = null;
  #lastSelection: ComposerSelection | null = null;
  #dismissed: string | undefined;
  /** The caller's value when the input method began. */
  #composedFrom: ComposerValue | undefined;
  #ignoresInput = false;

  constructor(options: EngineOptions, draw: (view: EngineView) => void) {
    this.#options = options;
    this.#draw = draw;
    this.history.restart(options.value);
  }

  get isComposing(): boolean {
    return this.#view.isComposing;
  }

  /** The field while it can be changed. */
  get #editable(): HTMLElement | null {
    const { disabled, readOnly } = this.#options;
    return disabled || readOnly || this.isComposing ? null : this.#view.field;
  }

  #show(changed: Partial<EngineView> = {}): void {
    this.#view = { ...this.#view, ...changed };
    this.#draw(this.#view);
  }

  attach(field: HTMLElement | null): void {
    if (field !== this.#view.field) this.#show({ field });
  }

  /** After each drawing: brings the field to the caller's value. */
  update(options: EngineOptions): void {
    this.#options = options;
    const { field, query } = this.#view;
    if (!field || this.isComposing) return;
    const text = isPlain(field) ? getComposerText(options.value) : "";
    const expected = isPlain(field) ? (text ? [{ type: "text" as const, text }] : []) : options.value;
    if (!equalValue(this.history.value, expected)) {
      this.history.restart(expected);
      this.#lastSelection = null;
    }
    if (!equalValue(readValue(field), expected)) {
      const selection = readSelection(field);
      const [before, end] = [readValue(field), expected].map((value) => getComposerText(value).length) as [
        number,
        number,
      ];
      // A caret at the end of the old text goes to the end of the new one, so that a draft that arrives in an empty
      // field can be continued.
      const isAtEnd = selection !== null && Math.max(selection.anchor, selection.focus) === before;
      writeValue(field, expected);
      restoreSelection(field, isAtEnd ? { anchor: end, focus: end } : selection);
      this.#clearQuery();
    } else if (query && (!this.#editable || !options.triggers.some(({ character }) => character === query.character))) {
      this.#clearQuery();
    }
    this.#findTokens();
  }

  #findTokens(): void {
    const { field, tokenHosts } = this.#view;
    const hosts = [...(field?.querySelectorAll<HTMLElement>("[data-slot=composer-token-renderer]") ?? [])];
    if (hosts.length !== tokenHosts.length || hosts.some((host, index) => host !== tokenHosts[index]))
      this.#show({ tokenHosts: hosts });
  }

  /** Reads the field after a change of it and tells the caller. */
  publish(reason: ChangeReason = "input"): void {
    const field = this.#editable;
    if (!field) return;
    const value = readValue(field);
    if (!isPlain(field)) {
      const selection = readSelection(field);
      if (keepCaretPlaces(field)) restoreSelection(field, selection);
      if (!equalValue(value, this.history.value))
        this.history.record({ value, selection }, this.#pending, reason === "input", Date.now());
      this.#pending = null;
    }
    if (!equalValue(value, this.#options.value)) this.#options.onValueChange(value, { reason });
    this.#dismissed = undefined;
    this.refreshQuery();
    this.#findTokens();
    this.#show();
  }

  /** Makes a change of the field one step of the history. */
  edit(kind: string, change: (field: HTMLElement) => void, reason?: ChangeReason): void {
    const field = this.#editable;
    if (!field || isPlain(field)) return;
    this.#pending = { kind, selection: readSelection(field) };
    change(field);
    this.publish(reason);
  }

  insert(kind: string, text: string): void {
    this.edit(kind, (field) => insertPlainText(field, text));
    if (this.#view.field) showCaret(this.#view.field);
  }

  /** Deletes a range with every token that it touches. A token is a step of its own, also in a run of letters. */
  delete(kind: string, range: AbstractRange | undefined): void {
    const { field } = this.#view;
    if (!field || !range) return;
    const whole = withTokens(field, range);
    const hasToken = whole.cloneContents().querySelector("[data-composer-token]") !== null;
    this.edit(hasToken ? "deleteToken" : kind, () => {
      whole.deleteContents();
      document.getSelection()?.collapse(whole.startContainer, whole.startOffset);
    });
  }

  /** The field is about to change by itself. */
  expect(kind: string): void {
    const field = this.#editable;
    if (field) this.#pending = { kind, selection: readSelection(field) };
  }

  inputHappened(): void {
    if (!this.#ignoresInput) this.publish();
  }

  move(direction: "undo" | "redo"): void {
    const field = this.#editable;
    if (!field || isPlain(field)) return;
    const next = this.history.move(direction, { value: this.history.value, selection: readSelection(field) });
    if (!next) return;
    writeValue(field, next.value);
    restoreSelection(field, next.selection);
    this.#options.onValueChange(next.value, { reason: "history" });
    this.dismiss();
    this.#findTokens();
    this.#show();
  }

  reset(value: ComposerValue): void {
    this.#lastSelection = null;
    this.history.restart(value);
    this.dismiss();
    this.#options.onValueChange(value, { reason: "reset" });
    this.#show();
  }

  startComposition(): void {
    this.expect("composition");
    this.#composedFrom = this.#options.value;
    this.#show({ isComposing: true, query: undefined });
  }

  endComposition(): void {
    this.#view = { ...this.#view, isComposing: false };
    // Some engines report the last letters once more.
    this.#ignoresInput = true;
    queueMicrotask(() => (this.#ignoresInput = false));
    if (equalValue(this.#options.value, this.#composedFrom ?? [])) this.publish();
    else this.#show();
  }

  /** Called when the caret has moved, by the member or by the program. */
  selectionChanged(): void {
    const { field } = this.#view;
    if (!field || this.isComposing || document.activeElement !== field) return;
    if (!isPlain(field)) {
      // Browsers drop the selection altogether when a selected token is clicked.
      const last = this.#lastSelection?.focus;
      if (last !== undefined && !document.getSelection()?.rangeCount)
        restoreSelection(field, { anchor: last, focus: last });
      keepOutOfTokens(field);
    }
    this.#lastSelection = readSelection(field);
    this.refreshQuery();
  }

  blurred(): void {
    const { field } = this.#view;
    if (field) this.#lastSelection = readSelection(field) ?? this.#lastSelection;
    this.dismiss();
  }

  refreshQuery(): void {
    const field = this.#editable;
    const { triggers } = this.#options;
    const isReady = field && !isPlain(field) && document.activeElement === field && triggers.length > 0;
    const found = isReady ? currentQuery(field, triggers) : undefined;
    if (found?.key !== this.#dismissed) this.#dismissed = undefined;
    const query = found && found.key === this.#dismissed ? undefined : found;
    const known = this.#view.query;
    if (query?.key !== known?.key || query?.node !== known?.node) this.#show({ query });
  }

  /** Closes the suggestions until the word or the caret changes. */
  dismiss(): void {
    const { query } = this.#view;
    if (!query) return;
    this.#dismissed = query.key;
    this.#show({ query: undefined });
  }

  #clearQuery(): void {
    this.#dismissed = undefined;
    if (this.#view.query) this.#show({ query: undefined });
  }

  choose(item: ComposerItem): void {
    const { query } = this.#view;
    if (item.disabled || !query || !this.#editable?.contains(query.node)) return;
    const replace = item.type === "action" ? removeQuery : insertItem;
    this.edit("selection", (field) => replace(field, query, item), "selection");
    this.#clearQuery();
    if (item.type === "action") this.#options.onAction(item);
  }

  /** For buttons beside the field: begins a word with the trigger, where the caret stands or stood last. */
  insertTrigger(character: string): void {
    const field = this.#editable;
    if (!field || isPlain(field) || !this.#options.triggers.some((trigger) => trigger.character === character)) return;
    const text = getComposerText(readValue(field));
    const selection = readSelection(field) ?? this.#lastSelection ?? { anchor: text.length, focus: text.length };
    field.focus({ preventScroll: true });
    restoreSelection(field, selection);
    const [start, end] = [selection.anchor, selection.focus].toSorted((left, right) => left - right) as [
      number,
      number,
    ];
    const before = start > 0 && !/\s/.test(text[start - 1]!) ? " " : "";
    const after = end < text.length && !/\s/.test(text[end]!) ? " " : "";
    this.edit("trigger", () => {
      insertPlainText(field, before + character + after);
      const caret = start + before.length + character.length;
      if (after) restoreSelection(field, { anchor: caret, focus: caret });
    });
    this.#lastSelection = readSelection(field);
  }

  /** The text of the selection, with tokens as their text; nothing while none of the field is selected. */
  selectedText(): string | undefined {
    const { field } = this.#view;
    const selection = field && selectionIn(field);
    if (!selection || selection.isCollapsed) return;
    return getComposerText(readValue(withTokens(field, selection.getRangeAt(0)).cloneContents(), false));
  }
}
