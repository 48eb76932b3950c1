const SCALES = new Map([
  ["k", 1e3],
  ["thousand", 1e3],
  ["m", 1e6],
  ["million", 1e6],
  ["b", 1e9],
  ["billion", 1e9],
]);

const NUMBER = /^([+-]?)\$?(\d{1,3}(?:,\d{3})+(?:\.\d+)?|\d+(?:\.\d+)?|\.\d+)\s*(k|thousand|m|million|b|billion)?$/i;

/** The number that the whole text writes, or null. A text is never shortened to the part that reads. */
export function parseLoanConditionNumber(text: string): number | null {
  const found = NUMBER.exec(text.trim());
  if (!found) return null;
  const [, sign, digits = "", scale = ""] = found;
  const value = Number(`${sign}${digits.replaceAll(",", "")}`) * (SCALES.get(scale.toLowerCase()) ?? 1);
  return Number.isFinite(value) ? value : null;
}
