import { LOCALE } from "./locale";
import { RuleError } from "./rule-error";

/**
 * Dollars as whole cents. Rounding follows the decimal digits of the amount, half a cent away from zero, so that 1.005
 * is 101 cents although the number behind it lies a hair below.
 */
export function dollarsToCents(value: number): number;
export function dollarsToCents(value: number | undefined): number | undefined;
export function dollarsToCents(value: number | undefined): number | undefined {
  if (value === undefined) return undefined;
  if (!Number.isFinite(value)) throw new RuleError("Enter a finite monetary amount");

  // The shortest text that reads back as the same number: "19.99", "1.5e-7".
  const [mantissa = "", exponent = "0"] = String(Math.abs(value)).split("e");
  const [whole = "", fraction = ""] = mantissa.split(".");
  const digits = BigInt(whole + fraction);
  const digitsBelowCent = fraction.length - Number(exponent) - 2;
  const cents = digitsBelowCent <= 0 ? digits * 10n ** BigInt(-digitsBelowCent) : roundHalfUp(digits, digitsBelowCent);

  if (cents > BigInt(Number.MAX_SAFE_INTEGER)) throw new RuleError("Monetary amount exceeds safe cents range");
  if (cents === 0n) return 0;
  return value < 0 ? -Number(cents) : Number(cents);
}

function roundHalfUp(digits: bigint, dropped: number): bigint {
  const unit = 10n ** BigInt(dropped);
  return (digits + unit / 2n) / unit;
}

/** A calculated amount, still in dollars. Typed amounts are rounded by `dollarsToCents`. */
export const roundToCent = (dollars: number): number => Math.round(dollars * 100) / 100;

/**
 * A percentage of an amount, or one of several equal parts of it, as of a year. Half a cent counts as one, also where
 * binary fractions leave a hair less: 0.7 % of $52,435 are $367.05.
 */
export const percentOfCents = (cents: number, percent: number, parts = 1): number =>
  Math.round(Number(((cents * percent) / (100 * parts)).toFixed(6)));

/** A missing amount stays missing. */
export const centsToDollars = (cents: number | null | undefined): number | undefined =>
  typeof cents === "number" ? cents / 100 : undefined;

const withCents = new Intl.NumberFormat(LOCALE, { style: "currency", currency: "USD" });
const withoutCents = new Intl.NumberFormat(LOCALE, { style: "currency", currency: "USD", maximumFractionDigits: 0 });

/** "$1,295.00" */
export const dollarText = (dollars: number): string => withCents.format(dollars);

/** "$412,000" */
export const wholeDollarText = (dollars: number): string => withoutCents.format(dollars);
