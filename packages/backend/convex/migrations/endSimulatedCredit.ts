import { qualifyingScore, reportsOf } from "../lib/pricing/creditScores";
import { withoutSimulation } from "../lib/pricing/simulatedCredit";
import { changeRows } from "./migration";

/** Simulated scores went on hiding those of reports that came after them. */
export const endSimulatedCredit = changeRows("loanScenarios", async ({ loanId, qualification: known }, ctx) => {
  const qualification = known && withoutSimulation(known);
  if (!qualification || !loanId) return null;
  const reports = await reportsOf(ctx, loanId, Date.now());
  const simulatedAt = known.creditModelSelection?.selectedAt ?? 0;
  const isNewer = reports.every((report) => report && (report.requestedAt ?? report._creationTime) > simulatedAt);
  return isNewer && qualifyingScore(reports, "classicFico") !== undefined ? { qualification } : null;
});
