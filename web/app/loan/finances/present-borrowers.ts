import { api } from "@velto/backend/convex/_generated/api";
import type { Id } from "@velto/backend/convex/_generated/dataModel";
import type { LoanRoute } from "@velto/loan/loan-key";
import { cachedResult } from "@/lib/data/query-client";

type Person = Id<"loanPeople">;

/**
 * Those who are still on the loan when a form is sent. Where all of them were taken off it meanwhile, what they should own
 * falls to the first borrower who is left.
 */
export function presentBorrowers({ teamIdentifier, loanNumber }: LoanRoute, chosen: Person[]): Person[] {
  const people = cachedResult(api.loans.people, { teamIdentifier, loanNumber });
  if (!people) return chosen;
  const borrowers = people.filter(({ borrower }) => borrower).map(({ _id }) => _id);
  const present = chosen.filter((id) => borrowers.includes(id));
  return present.length > 0 ? present : borrowers.slice(0, 1);
}
