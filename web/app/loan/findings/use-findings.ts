import { api } from "@velto/backend/convex/_generated/api";
import { useFastQuery } from "@/lib/data/queries";
import { type Finding, pendingFindingsRequests } from "../pending/pending-requests";

/** The live findings below those of the loan's scenario that are being requested. */
export function useFindings(live: readonly Finding[]): Finding[] {
  const { scenarioId } = useFastQuery(api.loanFindings.options);
  return pendingFindingsRequests.useRows(live, (finding) => finding.scenarioId === scenarioId);
}
