import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { pricingScore, reportsOf } from "./creditScores";
import { rowsOfLoan } from "../rows";

type Qualification = NonNullable<Doc<"loanScenarios">["qualification"]>;

/** The choices without a score that somebody set, or null where there is none. */
export function withoutSimulation({
  creditScore,
  creditModelSelection: selection,
  ...rest
}: Qualification): Qualification | null {
  if (!creditScore) return null;
  // The model was chosen together with it, and rests on no report.
  return selection && selection.reportIds.length > 0 ? { ...rest, creditModelSelection: selection } : rest;
}

/** A score set by hand stands in for the real one, and must not hide it: no screen could take it back. */
export async function endSimulations(ctx: MutationCtx, loanId: Id<"newLoans">): Promise<void> {
  if (pricingScore(await reportsOf(ctx, loanId, Date.now()), "classicFico") === undefined) return;
  const scenarios = await rowsOfLoan(ctx, "loanScenarios", loanId);
  for (const { _id, qualification: known } of scenarios) {
    const qualification = known && withoutSimulation(known);
    if (qualification) await ctx.db.patch(_id, { qualification });
  }
}
