export type ChipsItem = { label: string; value: string };

/** Extra entries at the top of the list. They are compared by identity and never stored. */
export const SELECT_ALL: ChipsItem = { label: "Select All", value: "select-all" };
export const DESELECT_ALL: ChipsItem = { label: "Deselect All", value: "deselect-all" };

export const valuesOf = (items: readonly ChipsItem[]): string[] => items.map(({ value }) => value);

export const isAllChosen = (items: readonly ChipsItem[], stored: readonly string[]): boolean =>
  items.length > 0 && items.every(({ value }) => stored.includes(value));

export type ChipsChange = { values: string[]; closes?: boolean };

/** The items to store after a change. Removing the single chip of a full selection removes all of them. */
export function nextSelection(
  items: readonly ChipsItem[],
  stored: readonly string[],
  chosen: readonly ChipsItem[],
  isRemoval: boolean,
): ChipsChange {
  if (isRemoval && isAllChosen(items, stored)) return { values: [] };
  if (chosen.includes(SELECT_ALL)) return { values: valuesOf(items), closes: true };
  if (chosen.includes(DESELECT_ALL)) return { values: [] };
  return { values: valuesOf(chosen) };
}
