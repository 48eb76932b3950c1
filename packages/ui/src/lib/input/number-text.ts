import { LOCALE } from "@velto/utils/locale";
import type { Reading } from "../../hooks/use-formatted-input";

/** The example has the size of what the field asks for: nobody lends for 250,000 months. */
export const numberRefusal = ({ format }: NumberRules): string =>
  `Enter a number such as ${format?.style === "currency" ? "250,000" : "12"}.`;

/** Amounts and rates are written one way, whatever the machine's own language. */
export const NUMBER_LOCALE = LOCALE;

/** More digits than anybody types; the usual three would cut a rate such as 6.8755. */
const AS_TYPED: Intl.NumberFormatOptions = { maximumFractionDigits: 10 };

const formatters = new Map<string, Intl.NumberFormat>();

function formatterOf(format: Intl.NumberFormatOptions = AS_TYPED): Intl.NumberFormat {
  const key = JSON.stringify(format);
  const formatter = formatters.get(key) ?? new Intl.NumberFormat(NUMBER_LOCALE, format);
  formatters.set(key, formatter);
  return formatter;
}

export const writeNumber = (value: number | null, format?: Intl.NumberFormatOptions): string =>
  value === null ? "" : formatterOf(format).format(value);

/** Signs and units that a number of this format may carry. */
function marksOf({ format, isPercentage }: NumberRules): string[] {
  const parts = formatterOf(format).formatToParts(2);
  const marks = parts.filter(({ type }) => ["currency", "unit", "percentSign"].includes(type));
  return [...marks.map(({ value }) => value), isPercentage ? "%" : "$"];
}

const DIGITS = /^[+-]?(\d+\.?\d*|\.\d+)$/;
const GROUPED = /^[+-]?\d{1,3}(,\d{3})+(\.\d*)?$/;
/** May still become a number, such as "-" or "1,2". */
const BEGINNING = /^[+-]?(\d{0,3}(,\d{0,3})*)?\.?$/;

export type NumberRules = {
  format?: Intl.NumberFormatOptions;
  min?: number;
  max?: number;
  /** The percent sign stands beside the text, and may be typed as well. */
  isPercentage?: boolean;
};

/** Why a number isn't taken that lies beyond its bounds: changed to fit, it would be one that nobody has typed. */
function explainBounds(value: number, { format, min = -Infinity, max = Infinity }: NumberRules): string | undefined {
  if (value >= min && value <= max) return undefined;
  const [least, most] = [min, max].map((bound) => writeNumber(bound, format));
  if (max === Infinity) return `Enter ${least} or more.`;
  return min === -Infinity ? `Enter ${most} or less.` : `Enter a number from ${least} to ${most}.`;
}

/** The text is taken only if all of it is a number; blanks may group it as well as commas. */
export function readNumber(typed: string, rules: NumberRules = {}): Reading<number | null> {
  const { format, min } = rules;
  let text = typed
    .replace(/\p{Cf}/gu, "")
    .replace(/[−–]/g, "-")
    .trim();
  if (!text) return { value: null };
  for (const mark of marksOf(rules)) text = text.replace(mark, "");
  text = text
    .trim()
    .replace(/^([+-])\s+/, "$1")
    .replace(/(\d)\p{Zs}(?=\d{3}(?!\d))/gu, "$1,");

  const isNegative = text.startsWith("-");
  const isWhole = DIGITS.test(text) || GROUPED.test(text);
  if (!isWhole) return { refusal: numberRefusal(rules), isUnfinished: BEGINNING.test(text.replace(/\p{Zs}/gu, ",")) };
  if (isNegative && min !== undefined && min >= 0)
    return { refusal: `Enter ${min === 0 ? "zero" : writeNumber(min)} or more.` };
  const plain = text.replaceAll(",", "");
  const value = format?.style === "percent" ? Number(`${plain.replace(/\.$/, "")}e-2`) : Number(plain);
  const refusal = explainBounds(value, rules);
  return refusal === undefined ? { value } : { refusal, isUnfinished: true };
}

/** Only digits may be a part of a number, to be inserted where the caret stands. */
export const readPastedNumber = (text: string, rules?: NumberRules): Reading<number | null> | undefined =>
  /^\d*$/.test(text.trim()) ? undefined : readNumber(text, rules);

/** Keeps the commas of a written number in place while its digits change. Typed without them, it gets them at the end. */
export function groupDigits(text: string, previous: string): string {
  if (!/\d,\d{3}/.test(previous)) return text;
  return text.replace(/^([^\d.,]*)([\d,]+)/, (_, sign: string, whole: string) =>
    [sign, whole.replaceAll(",", "").replace(/\B(?=(\d{3})+$)/g, ",")].join(""),
  );
}

/** The number as it is shown, within its bounds: no digit is kept that doesn't stand in the field. */
export function settleNumber(value: number | null, { format, min, max }: NumberRules = {}): number | null {
  if (value === null) return null;
  const bounded = Math.min(max ?? Number.MAX_SAFE_INTEGER, Math.max(min ?? Number.MIN_SAFE_INTEGER, value));
  const shown = readNumber(writeNumber(bounded, format), { format });
  return shown.refusal === undefined ? shown.value : bounded;
}
