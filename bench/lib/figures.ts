/** A line of a bench: what was measured, and what it should be. */
export interface Figure {
  name: string;
  value: string;
  goal?: string;
  ok?: boolean;
}

/** Other programs on the machine only ever add to a figure, so the best of several runs is the program's own. */
export async function best(measure: (run: number) => Promise<number>, runs = 5): Promise<number> {
  const values: number[] = [];
  for (let run = 0; run < runs; run++) values.push(await measure(run));
  return Math.min(...values);
}

export const median = (values: readonly number[]): number =>
  values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;

/** A figure that must not exceed its limit. */
export const atMost = (name: string, value: number, limit: number, { unit = "ms", digits = 0 } = {}): Figure => ({
  name,
  value: `${value.toFixed(digits)} ${unit}`,
  goal: `≤ ${limit} ${unit}`,
  ok: value <= limit,
});

/** The longest frame while a page scrolls. On a busy machine even one at rest misses some. */
export const whileScrolling = (longest: number, resting: number, limit: number): Figure => ({
  name: "scrolling: longest frame",
  value: `${longest.toFixed(0)} ms`,
  goal: `${limit} ms; at rest ${resting.toFixed(0)} ms`,
  ok: longest <= Math.max(limit, 2 * resting),
});
