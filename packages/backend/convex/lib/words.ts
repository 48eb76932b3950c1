/** A stored value as people write it, such as an address or a list; what holds no words is empty. */
export function wordsOf(value: unknown): string {
  if (value === null || value === undefined) return "";
  if (typeof value !== "object") return String(value as string | number | boolean);
  const parts = Object.values(value).map(wordsOf).filter(Boolean);
  return parts.join(Array.isArray(value) ? "; " : ", ");
}
