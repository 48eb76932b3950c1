import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";

/** Removes a person from the loan wherever the loan is shown; the next borrower in order becomes the primary one. */
export function removePersonFromCaches(store: OptimisticLocalStore, personId: string): void {
  for (const { args, value } of store.getAllQueries(api.loanPeople.listForLoan))
    if (value)
      store.setQuery(
        api.loanPeople.listForLoan,
        args,
        value.filter(({ _id }) => _id !== personId),
      );
  for (const { args, value } of store.getAllQueries(api.loans.workspace)) {
    if (!value?.people.some(({ _id }) => _id === personId)) continue;
    const people = value.people.filter(({ _id }) => _id !== personId);
    const borrowers = people.filter(({ borrower }) => borrower);
    const primaryPerson = value.primaryPerson?._id === personId ? (borrowers[0] ?? null) : value.primaryPerson;
    const pair = primaryPerson?.borrower?.borrowerPairId;
    const secondaryPerson =
      borrowers.find((person) => person._id !== primaryPerson?._id && person.borrower?.borrowerPairId === pair) ?? null;
    store.setQuery(api.loans.workspace, args, { ...value, people, primaryPerson, secondaryPerson });
  }
}
