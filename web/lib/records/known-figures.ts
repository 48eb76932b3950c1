/** Figures that are being worked out anew are empty; beside them stands what they were before. */
interface Waiting<Figures> {
  before?: Partial<Figures>;
}

/** Empties figures after an edit that they depend on. `patch` is what the edit itself tells of them. */
export function emptyFigures<Figures extends object>(
  known: Figures & Waiting<Figures>,
  names: readonly (keyof Figures)[],
  patch: Partial<Figures> = {},
): Figures & Waiting<Figures> {
  const waiting = names.filter((name) => !(name in patch));
  const before = waiting.map((name) => [name, known[name] ?? known.before?.[name]]);
  const empty = waiting.map((name) => [name, null]);
  return { ...known, ...Object.fromEntries(empty), ...patch, before: Object.fromEntries(before) as Partial<Figures> };
}

/**
 * The figures as far as they are known, which without a connection may be those of before for a long time, and whether
 * one of them waits for its new value.
 */
export function knownFigures<Figures extends object>(
  figures: Figures & Waiting<Figures>,
): { known: Figures; isWaiting: (...names: (keyof Figures)[]) => boolean } {
  const before: Partial<Figures> = figures.before ?? {};
  const isWaiting = (name: keyof Figures) => (figures[name] ?? null) === null && (before[name] ?? null) !== null;
  const waiting = (Object.keys(before) as (keyof Figures)[]).filter(isWaiting);
  return {
    known: { ...figures, ...Object.fromEntries(waiting.map((name) => [name, before[name]])) },
    isWaiting: (...names) => names.some((name) => waiting.includes(name)),
  };
}
