import type { Id } from "../_generated/dataModel";
import { changeRows } from "./migration";

/** Imports noted the borrowers' rent as a debt. It counts by itself now, from the home where it stands. */
export const dropRents = changeRows("loanLiabilities", async (row, ctx) => {
  const { _id, holderName, type, balance, borrowerIds = [] } = row;
  if (holderName !== "Rent" || type !== "Other" || balance || !_id) return null;
  const homes = await Promise.all(
    borrowerIds.map((personId) =>
      ctx.db
        .query("loanPersonResidences")
        .withIndex("by_personId", (q) => q.eq("personId", personId))
        .collect(),
    ),
  );
  if (!homes.flat().some(({ monthlyRentAmountCents }) => monthlyRentAmountCents)) return null;
  for (const choice of await ctx.db
    .query("loanLiabilityChoices")
    .withIndex("by_liabilityId_scenarioId", (q) => q.eq("liabilityId", _id as Id<"loanLiabilities">))
    .collect())
    await ctx.db.delete(choice._id);
  await ctx.db.delete(_id as Id<"loanLiabilities">);
  return null;
});
