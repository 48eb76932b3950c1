import { UNKNOWN_HOME } from "../lib/loan/createLoan";
import { unfollowed } from "../lib/following";
import { changeRows } from "./migration";

/** A lead that named no address had no home, and nowhere to enter one. */
export const addHomes = changeRows("newLoans", async ({ _id, orgId, subjectPropertyId, activeScenarioId }, ctx) => {
  if (subjectPropertyId) return null;
  const scenario = activeScenarioId && (await ctx.db.get(activeScenarioId));
  const homeId = await unfollowed(ctx).db.insert("loanProperties", {
    ...UNKNOWN_HOME,
    usageType: (scenario || undefined)?.proposedPropertyUsageType?.value,
    orgId: orgId!,
    loanId: _id!,
    updatedAt: Date.now(),
  });
  return { subjectPropertyId: homeId };
});
