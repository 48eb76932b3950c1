import { countedPayment, MORTGAGES } from "@velto/loan/debts/debt-kinds";
import { type House, isPaidBySale, isSold } from "@velto/loan/houses/homes-under-liens";
import { closesWithPurchase, settledLiens } from "@velto/loan/houses/settled-liens";
import { type AddressText, isOtherHome } from "@velto/utils/same-address";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { rowsOfLoan } from "../rows";
import { currentHomesOf, placeOfResidence } from "./residences";

export type LiabilityInScenario = Doc<"loanLiabilities"> & {
  isBeingPaidOff: boolean;
  isExcluded: boolean;
  /** The payment isn't known: a share of the balance stands in. */
  isPaymentAssumed: boolean;
  /** The house that secures the debt: as a member has said, or the only possible one. */
  homeId: Id<"loanProperties"> | undefined;
  /** Another house might secure it as well: a member has to say. */
  isHomeAssumed: boolean;
  /** It rests on another house than the loan's home, recorded or not. */
  isElsewhere: boolean;
  /** That house, another one than the loan's own, is being sold. */
  isHomeSold: boolean;
  /** Paid off, it costs the borrowers no cash. */
  isPaidBySale: boolean;
  /** The creditor of the reported mortgage on the same house. That one counts, and this entry doesn't. */
  reportedBy?: string;
  reportedAsId?: Id<"loanLiabilities">;
};

export const liabilitiesOf = (ctx: QueryCtx, loanId: Id<"newLoans">): Promise<Doc<"loanLiabilities">[]> =>
  rowsOfLoan(ctx, "loanLiabilities", loanId);

const placeOf = ({ streetAddress, unitNumber, city, state, zip }: Doc<"loanProperties">): AddressText => ({
  street: streetAddress,
  unit: unitNumber,
  city,
  state,
  zip,
});

/** Homes that borrowers live in as their owners, and that aren't listed under Real Estate. */
async function unlistedHomes(
  ctx: QueryCtx,
  loan: Doc<"newLoans">,
  { purpose, properties }: { purpose: Doc<"loanScenarios">["purpose"]; properties: readonly Doc<"loanProperties">[] },
): Promise<House[]> {
  // What a borrower buys isn't theirs yet, however alike the addresses are.
  const listed = properties
    .filter(({ _id }) => purpose?.kind === "refinance" || _id !== loan.subjectPropertyId)
    .map(placeOf);
  const homes: House[] = [];
  for (const residence of await currentHomesOf(ctx, loan._id)) {
    const place = placeOfResidence(residence);
    if (residence.residencyBasisType !== "Own" || !place.street?.trim()) continue;
    if (!listed.every((known) => isOtherHome(known, place))) continue;
    listed.push(place);
    homes.push({ _id: residence._id, usageType: "PrimaryResidence" });
  }
  return homes;
}

/** A loan's debts, oldest first, with what one of its scenarios does about them. */
export async function liabilitiesIn(
  ctx: QueryCtx,
  loan: Doc<"newLoans">,
  scenario: Doc<"loanScenarios"> | null,
): Promise<LiabilityInScenario[]> {
  const [stored, choices, properties] = await Promise.all([
    liabilitiesOf(ctx, loan._id),
    scenario
      ? ctx.db
          .query("loanLiabilityChoices")
          .withIndex("by_scenarioId", (q) => q.eq("scenarioId", scenario._id))
          .collect()
      : [],
    rowsOfLoan(ctx, "loanProperties", loan._id),
  ]);
  const { subjectPropertyId } = loan;
  const { purpose, lienPriorityType } = scenario ?? {};
  const liabilities = stored.map((liability) => {
    const closesWithLoan = closesWithPurchase(liability, { purpose, subjectPropertyId });
    const monthlyPayment = countedPayment(liability, scenario ?? {});
    return {
      ...liability,
      ...(closesWithLoan && { closesWithLoan }),
      monthlyPayment,
      isPaymentAssumed: monthlyPayment !== liability.monthlyPayment,
    };
  });
  const chosen = new Map(choices.map((choice) => [choice.liabilityId, choice]));
  const houses: House[] = [...properties, ...(await unlistedHomes(ctx, loan, { purpose, properties }))];
  const { twins, settled } = settledLiens(
    liabilities,
    new Map(liabilities.map((liability) => [liability, chosen.get(liability._id)?.isBeingPaidOff])),
    { houses, subjectPropertyId, purpose, lienPriorityType },
  );
  // What a member has decided before the report came holds for the reported mortgage.
  const enteredAs = new Map([...twins].map(([entered, reported]) => [reported, entered]));
  const rows = liabilities.map((liability) => {
    const twin = twins.get(liability);
    const choice = chosen.get(liability._id) ?? chosen.get(enteredAs.get(liability)?._id ?? liability._id);
    const { home, ...lien } = settled.get(twin ?? liability)!;
    return {
      ...liability,
      ...lien,
      home: properties.find(({ _id }) => _id === home?._id),
      isElsewhere: home !== undefined && home._id !== subjectPropertyId,
      // What is paid off at closing is owed no longer.
      isExcluded: twin !== undefined || lien.isBeingPaidOff || (choice?.isExcluded ?? false),
      ...(twin && { reportedBy: twin.holderName, reportedAsId: twin._id }),
    };
  });
  const mortgages = rows.filter(
    (row) => MORTGAGES.includes(row.type) && row.balance !== 0 && !row.closesWithLoan && row.reportedBy === undefined,
  );
  return rows.map(({ home, ...row }) => {
    // Nobody sells a home whose mortgage goes on: what else it secures is paid off in cash. A lien that names no home
    // goes with any that is sold.
    const beside = row.propertyId
      ? mortgages.filter((each) => each._id !== row._id && each.home?._id === home?._id)
      : mortgages;
    const isGoingOn = beside.length > 0 && !beside.some(({ isBeingPaidOff }) => isBeingPaidOff);
    const isHomeSold = home !== undefined && home._id !== subjectPropertyId && isSold(home);
    const lien = { ...row, isHomeSold, ...(isGoingOn && { isHomeKept: true }) };
    return { ...lien, homeId: home?._id, isPaidBySale: isPaidBySale(lien, purpose) };
  });
}
