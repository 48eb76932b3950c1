/** Numbers that look random and are the same in each run, so that a failure can be repeated. */
export function dice(seed: number) {
  let state = seed;
  const next = () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
  const below = (limit: number) => Math.floor(next() * limit);
  return {
    below,
    chance: (share: number) => next() < share,
    maybe: <Value>(value: Value) => (next() < 0.5 ? value : undefined),
    pick: <Item>(items: readonly Item[]): Item => items[below(items.length)]!,
  };
}
export type Dice = ReturnType<typeof dice>;
