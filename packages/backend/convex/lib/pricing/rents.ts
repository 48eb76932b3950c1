import { type AddressText, isSameAddress } from "@velto/utils/same-address";
import type { Doc } from "../../_generated/dataModel";

type Residence = Doc<"loanPersonResidences">;

const placeOf = ({ address }: Residence): AddressText => ({
  street: address.addressLine1,
  unit: address.unitIdentifier,
  city: address.city,
  zip: address.postalCode,
});

/**
 * What the borrowers go on paying their landlords. A borrower who buys a house to let, or for the weekends, still has
 * to live somewhere, and no credit report tells of it. A home that several borrowers rent is paid for once, though each
 * states it.
 */
export function continuingRentCents(
  usage: Doc<"loanScenarios">["proposedPropertyUsageType"],
  residences: readonly Residence[],
): number {
  if (!usage || usage.value === "PrimaryResidence") return 0;
  const homes: { home: AddressText; rent: number }[] = [];
  for (const residence of residences) {
    const { residencyType, residencyBasisType, monthlyRentAmountCents: rent } = residence;
    if (!rent || residencyType !== "Current" || residencyBasisType === "Own") continue;
    const home = placeOf(residence);
    const shared = homes.find((known) => isSameAddress(known.home, home));
    if (shared) shared.rent = Math.max(shared.rent, rent);
    else homes.push({ home, rent });
  }
  return homes.reduce((sum, { rent }) => sum + rent, 0);
}
