import { dollarsToCents } from "@velto/utils/money";
import { fail } from "../errors";

/** An amount as rows keep it: whole cents in dollars, never below zero. */
export function storedDollars(amount: number): number;
export function storedDollars(amount: number | undefined): number | undefined;
export function storedDollars(amount: number | undefined): number | undefined {
  if (amount === undefined) return undefined;
  return amount >= 0 ? dollarsToCents(amount) / 100 : fail("Enter an amount of zero or more.");
}
