import { JUNIOR_LIENS, MORTGAGES } from "@velto/loan/debts/debt-kinds";
import { isLet } from "@velto/loan/houses/homes-under-liens";
import type { Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { unfollowed } from "../lib/following";
import { changeRows, type StoredRow } from "./migration";

const COSTS = "Taxes & Insurance, ";

/** Loan files told which mortgages the borrowers of a purchase pay off in cash, while the sale of a home pays all others. */
export const nameHouses = changeRows("loanLiabilities", async (debt, ctx) => {
  const isLien = debt.type !== undefined && [...MORTGAGES, ...JUNIOR_LIENS].includes(debt.type);
  return isLien && debt.reportedAs !== undefined && (await isPaidInCash(ctx, debt)) ? { isHomeKept: true } : null;
});

/** They left debts for what the borrowers' other houses cost, which each house counts by itself now. */
export const moveHomeCosts = changeRows("loanLiabilities", async (debt, ctx) => {
  const { _id, loanId, holderName = "", monthlyPayment = 0 } = debt;
  if (!holderName.startsWith(COSTS)) return null;
  const houses = await ctx.db
    .query("loanProperties")
    .withIndex("by_loanId", (q) => q.eq("loanId", loanId as Id<"newLoans">))
    .collect();
  const house = houses.find(({ streetAddress }) => streetAddress === holderName.slice(COSTS.length));
  if (!house) return null;
  const { annualPropertyTaxes = 0, annualHoi = 0, annualHoa = 0 } = house;
  const { db } = unfollowed(ctx);
  await db.patch(house._id, {
    annualPropertyTaxes,
    annualHoi,
    annualHoa: annualHoa + 12 * monthlyPayment,
    usageType: isLet(house) ? "Investment" : "SecondHome",
  });
  await db.delete(_id as Id<"loanLiabilities">);
  return null;
});
type Debt = StoredRow<"loanLiabilities">;

async function isPaidInCash(ctx: MutationCtx, { _id, loanId }: Debt): Promise<boolean> {
  const choices = await ctx.db
    .query("loanLiabilityChoices")
    .withIndex("by_liabilityId_scenarioId", (q) => q.eq("liabilityId", _id as Id<"loanLiabilities">))
    .collect();
  if (!choices.some(({ isBeingPaidOff }) => isBeingPaidOff)) return false;
  const imported = await ctx.db
    .query("activities")
    .withIndex("by_loanId_mergeKey", (q) => q.eq("loanId", loanId as Id<"newLoans">))
    .filter((q) => q.eq(q.field("event.kind"), "imported"))
    .first();
  return imported !== null;
}
