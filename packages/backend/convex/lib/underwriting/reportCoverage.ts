import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import type { CreditReport } from "../../partners/credit";
import { peopleIn } from "./creditOrders";

/**
 * Whom a report counts for, and since when. One that is issued again keeps its date and its people: it says nothing of
 * a borrower who came later, and is no younger than it was.
 */
export async function coverageOf(
  ctx: MutationCtx,
  { borrowerIds, borrowerFirstName, creditRequestActionType, requestedAt }: Doc<"creditRequests">,
  { issuedAt, borrowers }: Pick<CreditReport, "issuedAt" | "borrowers">,
) {
  const isReissue = creditRequestActionType === "Reissue";
  const isNamed = (position: number) => borrowers?.includes(position) ?? !isReissue;
  const people = await Promise.all(
    borrowerIds.map(async (id, position) => (isNamed(position) ? ctx.db.get(id) : null)),
  );
  const covered = peopleIn(people.filter((person) => person !== null));
  return {
    ...covered,
    borrowerFirstName: covered.borrowerFirstName || borrowerFirstName,
    requestedAt: isReissue ? (issuedAt ?? requestedAt) : requestedAt,
    /** In the order of the request; null for people whom it doesn't name, or who have left the loan. */
    ordered: people.map((person) => person && person._id),
  };
}
