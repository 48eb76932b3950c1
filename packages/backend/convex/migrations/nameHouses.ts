import { JUNIOR_LIENS, MORTGAGES } from "@velto/loan/debts/debt-kinds";
import { isKept } from "@velto/loan/houses/homes-under-liens";
import { costsOf } from "@velto/loan/houses/monthly-sums";
import type { Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { unfollowed } from "../lib/following";
import { liabilitiesIn } from "../lib/loan/liabilities";
import { propertyFacts } from "../lib/loan/properties";
import { changeRows, type StoredRow } from "./migration";

const COSTS = "Taxes & Insurance";

/** Loan files told which mortgages the borrowers of a purchase pay off in cash, while the sale of a home pays all others. */
export const nameHouses = changeRows("loanLiabilities", async (debt, ctx) => {
  const isLien = debt.type !== undefined && [...MORTGAGES, ...JUNIOR_LIENS].includes(debt.type);
  return isLien && debt.reportedAs !== undefined && (await isPaidInCash(ctx, debt)) ? { isHomeKept: true } : null;
});

/**
 * They left debts for what the borrowers' other houses cost, which each house counts by itself now. What a scenario has
 * excluded stays a debt, and the house costs nothing beside it.
 */
export const moveHomeCosts = changeRows("loanLiabilities", async (debt, ctx) => {
  const { holderName = "", monthlyPayment = 0 } = debt;
  const loan = holderName.startsWith(COSTS) ? await ctx.db.get(debt.loanId as Id<"newLoans">) : null;
  if (!loan) return null;
  const houses = await ctx.db
    .query("loanProperties")
    .withIndex("by_loanId", (q) => q.eq("loanId", loan._id))
    .collect();
  const others = houses.filter(({ _id }) => _id !== loan.subjectPropertyId);
  // Somebody may have corrected the address since.
  const house =
    others.find(({ streetAddress }) => holderName === [COSTS, streetAddress].filter(Boolean).join(", ")) ??
    (others.length === 1 ? others[0] : undefined);
  if (!house) return null;

  const { db } = unfollowed(ctx);
  const { annualPropertyTaxes = 0, annualHoi = 0, annualHoa = 0 } = house;
  const known = { ...house, annualPropertyTaxes, annualHoi, annualHoa };
  const choices = await ctx.db
    .query("loanLiabilityChoices")
    .withIndex("by_liabilityId_scenarioId", (q) => q.eq("liabilityId", debt._id as Id<"loanLiabilities">))
    .collect();
  if (choices.some(({ isExcluded }) => isExcluded)) {
    await db.patch(house._id, { annualPropertyTaxes, annualHoi });
    return null;
  }
  const scenario = loan.activeScenarioId ? await ctx.db.get(loan.activeScenarioId) : null;
  const liens = (await liabilitiesIn(ctx, loan, scenario)).filter(({ homeId }) => homeId === house._id);
  // What members have entered with the house since is the same money.
  const missing = monthlyPayment - costsOf({ costs: propertyFacts(known).costs }, liens) / 100;
  await db.patch(house._id, {
    annualPropertyTaxes,
    annualHoi,
    annualHoa: annualHoa + Math.max(0, Math.round(missing * 1200) / 100),
    ...(!isKept(house, liens, scenario ?? {}) && { usageType: "SecondHome" as const }),
  });
  for (const { _id } of choices) await db.delete(_id);
  await db.delete(debt._id as Id<"loanLiabilities">);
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
