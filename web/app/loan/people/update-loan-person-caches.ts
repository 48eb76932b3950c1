import type { api } from "@velto/backend/convex/_generated/api";
import { fullNameOf } from "@velto/loan/people/full-name";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs } from "convex/server";
import { type LoanPerson, patchPerson } from "@/lib/records/loan-file-records";

type PersonEdit = FunctionArgs<typeof api.loanPeople.update>;

/** The person as the backend will store it. */
export function updateSummary<Person extends LoanPerson>(
  person: Person,
  { update, resetMailingAddress, declarations, demographics, confirmed }: PersonEdit,
): Person {
  const { taxpayerIdentifier, ...facts } = update;
  const next = { ...person, ...facts };
  if (resetMailingAddress) next.mailingAddress = undefined;
  if (confirmed) next.unproven = person.unproven?.filter(({ way }) => way !== confirmed);
  // Only the person's own page knows the number, also while there is none. What it shows counts as seen by the next letter.
  if (taxpayerIdentifier && "residences" in person)
    Object.assign(next, { taxpayerIdentifier: taxpayerIdentifier.value ? taxpayerIdentifier : undefined });
  const fresh = (id: string) => ({ _id: id, _creationTime: Date.now(), updatedAt: Date.now(), personId: person._id });
  return {
    ...next,
    fullName: fullNameOf(next),
    ...(declarations && {
      declarations: { ...fresh("optimistic-declaration"), ...person.declarations, ...declarations },
    }),
    ...(demographics && {
      demographics: { ...fresh("optimistic-demographic"), ...person.demographics, ...demographics },
    }),
  } as Person;
}

export function updateLoanPersonCaches(store: OptimisticLocalStore, edit: PersonEdit): void {
  patchPerson(store, edit.personId, (person) => updateSummary(person, edit));
}
