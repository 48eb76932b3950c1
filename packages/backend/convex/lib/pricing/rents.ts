import { type AddressText, isSameAddress } from "@velto/utils/same-address";
import type { Doc, Id } from "../../_generated/dataModel";
import { placeOfResidence } from "../loan/residences";

interface Tenancies {
  usage: Doc<"loanScenarios">["proposedPropertyUsageType"];
  residences: readonly Doc<"loanPersonResidences">[];
  /** Borrowers who have said that they won't live in the new home. */
  staying: ReadonlySet<Id<"loanPeople">>;
}

/**
 * What the borrowers go on paying their landlords. A borrower who buys a house to let, or for the weekends, still has
 * to live somewhere, and so does a co-signer who won't move in; no credit report tells of it. A home that several
 * borrowers rent is paid for once, though each states it.
 */
export function continuingRentCents({ usage, residences, staying }: Tenancies): number {
  const isForAll = usage !== undefined && usage.value !== "PrimaryResidence";
  const homes: { home: AddressText; rent: number }[] = [];
  for (const residence of residences) {
    const { personId, residencyType, residencyBasisType, monthlyRentAmountCents: rent } = residence;
    if (!rent || residencyType !== "Current" || residencyBasisType === "Own") continue;
    if (!isForAll && !staying.has(personId)) continue;
    const home = placeOfResidence(residence);
    const shared = homes.find((known) => isSameAddress(known.home, home));
    if (shared) shared.rent = Math.max(shared.rent, rent);
    else homes.push({ home, rent });
  }
  return homes.reduce((sum, { rent }) => sum + rent, 0);
}
