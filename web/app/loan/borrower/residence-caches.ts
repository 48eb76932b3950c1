import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs, FunctionReturnType } from "convex/server";

type Residence = FunctionReturnType<typeof api.loanPeople.get>["residences"][number];

/** Until the backend has given it an id of its own. */
export const PENDING_RESIDENCE = "optimistic-residence";

/** Shows an edited address. Fast typing into an empty one makes one residence, not one for each letter. */
export function showResidence(
  store: OptimisticLocalStore,
  { personId, residenceId, residence }: FunctionArgs<typeof api.loanPeople.upsertResidence>,
): void {
  const now = Date.now();
  for (const { args, value } of store.getAllQueries(api.loanPeople.get)) {
    if (value?._id !== personId) continue;
    const target = value.residences.find(({ _id, residencyType }) =>
      residenceId === undefined ? residencyType === residence.residencyType : _id === residenceId,
    );
    const shown = {
      _id: PENDING_RESIDENCE,
      _creationTime: now,
      loanId: value.loanId,
      ...target,
      ...residence,
      personId,
      updatedAt: now,
    } as Residence;
    const residences = target
      ? value.residences.map((each) => (each === target ? shown : each))
      : [...value.residences, shown];
    store.setQuery(api.loanPeople.get, args, { ...value, residences });
  }
}
