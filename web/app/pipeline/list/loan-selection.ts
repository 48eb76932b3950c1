import { createContext, use, useSyncExternalStore } from "react";

/**
 * The loans chosen for bulk actions. Each row follows its own state only, so that a click draws one row anew instead of
 * the list.
 */
export class LoanSelection {
  #ids: ReadonlySet<string> = new Set();
  /** The loan that was pressed last. */
  #last = "";
  readonly #listeners = new Set<() => void>();
  #order: readonly string[] = [];

  readonly ids = (): ReadonlySet<string> => this.#ids;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  /** Hears of the loans from top to bottom, as the list shows them. */
  readonly setOrder = (ids: readonly string[]): void => void (this.#order = ids);

  /** Selects or clears a loan; as a range, with all loans between it and the one that was pressed before. */
  toggle(id: string, isRange = false): void {
    const ids = new Set(this.#ids);
    const isChosen = !ids.has(id);
    const ends = [this.#order.indexOf(this.#last), this.#order.indexOf(id)];
    const range = isRange && !ends.includes(-1) ? this.#order.slice(Math.min(...ends), Math.max(...ends) + 1) : [id];
    for (const one of range)
      if (isChosen) ids.add(one);
      else ids.delete(one);
    this.#last = id;
    this.#replace(ids);
  }

  readonly choose = (ids: readonly string[]): void => this.#replace(new Set(ids));

  readonly clear = (): void => this.#replace(new Set());

  /** Leaves the others alone. */
  readonly keep = (ids: readonly string[]): void => {
    const kept = new Set(ids.filter((id) => this.#ids.has(id)));
    if (kept.size < this.#ids.size) this.#replace(kept);
  };

  #replace(ids: ReadonlySet<string>): void {
    this.#ids = ids;
    for (const listener of this.#listeners) listener();
  }
}

export const LoanSelectionContext = createContext<{ selection: LoanSelection; isDisabled: boolean }>({
  selection: new LoanSelection(),
  isDisabled: true,
});

export function useIsSelected(id: string): boolean {
  const { selection } = use(LoanSelectionContext);
  return useSyncExternalStore(selection.subscribe, () => selection.ids().has(id));
}
