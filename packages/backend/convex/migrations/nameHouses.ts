import { JUNIOR_LIENS, MORTGAGES } from "@velto/loan/debts/debt-kinds";
import { isLet } from "@velto/loan/houses/homes-under-liens";
import type { Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { unfollowed } from "../lib/following";
import { changeRows, type StoredRow } from "./migration";

const COSTS = "Taxes & Insurance, ";

/**
 * Loan files left debts for what a let house costs, which counts against its rent now. And they told which mortgages the
 * borrowers of a purchase pay off in cash, while the sale of a home pays off all others.
 */
export const nameHouses = changeRows("loanLiabilities", async (debt, ctx) => {
  if (debt.holderName?.startsWith(COSTS)) await moveCosts(ctx, debt);
  const isLien = debt.type !== undefined && [...MORTGAGES, ...JUNIOR_LIENS].includes(debt.type);
  return isLien && debt.reportedAs !== undefined && (await isPaidInCash(ctx, debt)) ? { isHomeKept: true } : null;
});

async function moveCosts(ctx: MutationCtx, { _id, loanId, holderName = "", monthlyPayment = 0 }: Debt) {
  const houses = await ctx.db
    .query("loanProperties")
    .withIndex("by_loanId", (q) => q.eq("loanId", loanId as Id<"newLoans">))
    .collect();
  const house = houses.find((each) => isLet(each) && each.streetAddress === holderName.slice(COSTS.length));
  if (!house) return;
  const { annualPropertyTaxes = 0, annualHoi = 0, annualHoa = 0 } = house;
  const { db } = unfollowed(ctx);
  await db.patch(house._id, { annualPropertyTaxes, annualHoi, annualHoa: annualHoa + 12 * monthlyPayment });
  await db.delete(_id as Id<"loanLiabilities">);
}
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
