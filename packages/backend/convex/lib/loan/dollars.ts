import { LOCALE } from "@velto/utils/locale";
import { dollarsToCents } from "@velto/utils/money";
import { fail } from "../errors";

/** Far above any amount of a loan, and far below those whose cents are lost. */
const LARGEST = 1e12;

/** An amount as rows keep it: whole cents in dollars, never below zero. */
export function storedDollars(amount: number): number;
export function storedDollars(amount: number | undefined): number | undefined;
export function storedDollars(amount: number | undefined): number | undefined {
  if (amount === undefined) return undefined;
  if (!(amount >= 0)) fail("Enter an amount of zero or more.");
  if (amount > LARGEST) fail("Enter a smaller amount.");
  return dollarsToCents(amount) / 100;
}

/** How the log tells an amount. */
export const shownDollars = (amount: number): string =>
  `$${amount.toLocaleString(LOCALE, { minimumFractionDigits: Number.isInteger(amount) ? 0 : 2 })}`;
