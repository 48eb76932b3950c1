const LONGEST_TEXT = 20_000;
const DEEPEST = 12;

/** Values from outside, as the database takes them: plain names, whole letters, no endless texts. */
export function storable(value: unknown, depth = 0): unknown {
  if (typeof value === "string") return whole(value.slice(0, LONGEST_TEXT));
  if (typeof value !== "object" || value === null) return value;
  if (depth === DEEPEST) return "…";
  if (Array.isArray(value)) return value.slice(0, 1000).map((item) => storable(item, depth + 1));
  return Object.fromEntries(
    Object.entries(value)
      .filter(([name]) => /^[a-z\d][ -~]{0,100}$/i.test(name))
      .map(([name, item]) => [name, storable(item, depth + 1)]),
  );
}

/** Replaces halves of letters that need two places. */
export const whole = (text: string): string =>
  text.replace(/[\uD800-\uDBFF](?![\uDC00-\uDFFF])|(?<![\uD800-\uDBFF])[\uDC00-\uDFFF]/g, "\uFFFD");
