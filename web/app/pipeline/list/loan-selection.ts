import { createContext, use, useSyncExternalStore } from "react";

/**
 * The loans chosen for bulk actions. Each row follows its own state only, so that a click draws one row anew instead of
 * the list.
 */
export class LoanSelection {
  #ids: ReadonlySet<string> = new Set();
  readonly #listeners = new Set<() => void>();

  readonly ids = (): ReadonlySet<string> => this.#ids;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  toggle(id: string): void {
    const ids = new Set(this.#ids);
    if (!ids.delete(id)) ids.add(id);
    this.#replace(ids);
  }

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
