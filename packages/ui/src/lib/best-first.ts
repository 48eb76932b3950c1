import { withoutAccents } from "@velto/utils/search-text";

type Group<Item> = {
  items: readonly Item[];
  /** Stands where it does for a reason: what suits comes before what doesn't, however well that is named. */
  isInPlace?: boolean;
};

const isGroup = <Item>(entry: Item | Group<Item>): entry is Group<Item> =>
  typeof entry === "object" && entry !== null && "items" in entry && Array.isArray(entry.items);

/** A short name beside the label, by which an entry is found as well: a state's "tx". */
const codeOf = (item: unknown): string | undefined =>
  typeof item === "object" && item !== null && "code" in item && typeof item.code === "string"
    ? item.code.toLowerCase()
    : undefined;

const normal = (text: string): string => withoutAccents(text.trim()).toLowerCase();

export const isCodeOf = (item: unknown, typed: string): boolean => codeOf(item) === normal(typed);

/**
 * What is typed means the entry that begins with it, wherever that stands: "kansas" is Kansas, not Arkansas above it.
 * Entries that fit equally well keep their order.
 */
export function bestFirst<Item>(
  entries: readonly (Item | Group<Item>)[],
  typed: string,
  labelOf: (item: Item) => string,
): readonly (Item | Group<Item>)[] {
  const query = normal(typed);
  if (!query) return entries;
  const distance = (entry: Item | Group<Item>): number => {
    if (isGroup(entry)) return Math.min(...entry.items.map(distance));
    const label = normal(labelOf(entry));
    if (label === query || codeOf(entry) === query) return 0;
    if (label.startsWith(query)) return 1;
    return label.includes(` ${query}`) ? 2 : 3;
  };
  const sort = <Entry extends Item | Group<Item>>(list: readonly Entry[]): Entry[] =>
    list
      .map((entry) => ({ entry, away: distance(entry) }))
      .sort((one, other) => one.away - other.away)
      .map(({ entry }) => entry);
  const sorted = entries.map((entry) => (isGroup(entry) ? { ...entry, items: sort(entry.items) } : entry));
  return sorted.some((entry) => isGroup(entry) && entry.isInPlace) ? sorted : sort(sorted);
}
