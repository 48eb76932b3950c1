import { internal } from "../../_generated/api";
import type { ActionCtx } from "../../_generated/server";
import { type AvailableNumber, type NumberType, phoneNumbersPartner } from "../../partners/phoneNumbers";

const SHOWN = 5;

/** A few numbers that can be rented, by area code or digits however they are typed. */
export async function findNumbers(ctx: ActionCtx, typed: string, type: NumberType): Promise<AvailableNumber[]> {
  const digits = typed.replace(/\D/g, "");
  // The name of a city would find the numbers of another one.
  if (typed.trim() && !digits) return [];
  const found = await phoneNumbersPartner().find(digits, type);
  const numbers = found.map(({ phoneNumber }) => phoneNumber);
  const rented = new Set(await ctx.runQuery(internal.numberSetUp.findRented, { numbers }));
  return found.filter(({ phoneNumber }) => !rented.has(phoneNumber)).slice(0, SHOWN);
}
