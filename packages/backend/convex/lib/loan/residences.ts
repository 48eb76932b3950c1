import type { AddressText } from "@velto/utils/same-address";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { peopleOf } from "./loanPeople";

type Residence = Doc<"loanPersonResidences">;

/** Where the borrowers live now. */
export async function currentHomesOf(ctx: QueryCtx, loanId: Id<"newLoans">): Promise<Residence[]> {
  const borrowers = (await peopleOf(ctx, loanId)).filter(({ borrower }) => borrower);
  const residences = await Promise.all(
    borrowers.map(({ _id }) =>
      ctx.db
        .query("loanPersonResidences")
        .withIndex("by_personId", (q) => q.eq("personId", _id))
        .collect(),
    ),
  );
  return residences.flat().filter(({ residencyType }) => residencyType === "Current");
}

export const placeOfResidence = ({ address }: Pick<Residence, "address">): AddressText => ({
  street: address.addressLine1,
  unit: address.unitIdentifier,
  city: address.city,
  state: address.stateCode,
  zip: address.postalCode,
});
