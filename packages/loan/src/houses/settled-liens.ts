import { JUNIOR_LIENS, MORTGAGES } from "../debts/debt-kinds";
import type { ScenarioTerms } from "../scenarios/types";
import { type Homes, homesUnderLiens, type House, isLet, isSold, type Lien } from "./homes-under-liens";

interface Debt extends Omit<Lien, "isBeingPaidOff"> {
  /** The figures of a credit report. */
  reported?: object;
  accountId?: string;
  /** The account number in the report. */
  reportedAs?: string;
  borrowerIds?: readonly string[];
}

interface Loan<Home extends House> extends Homes<Home>, Pick<ScenarioTerms, "lienPriorityType"> {
  /** The borrowers who have a credit report, also those who owe nothing. */
  reportedIds: readonly string[];
}

/** As far as both amounts are known. */
const isWithin = (share: number, one = 0, other = 0) =>
  !one || !other || Math.abs(one - other) <= share * Math.max(one, other);

/** People round the balance or don't know it, and may leave taxes and insurance out of the payment. */
const isAlike = (one: Debt, other: Debt) =>
  isWithin(0.1, one.balance, other.balance) && isWithin(0.25, one.monthlyPayment, other.monthlyPayment);

const sharesOwner = ({ borrowerIds: some = [] }: Debt, { borrowerIds: others = [] }: Debt) =>
  some.length === 0 || some.some((id) => others.includes(id));

/**
 * A house has one first mortgage. One that a member has entered, or a loan file has brought, is the same debt as the one
 * that the credit report has for the same house, whatever its servicer is called there. Where a house isn't known, it is the
 * same if the amounts agree. Gives the reported one for each.
 */
function reportedTwins<Row extends Debt, Home extends House>(
  debts: readonly Row[],
  { houses, subjectPropertyId, purpose, reportedIds }: Loan<Home>,
): Map<Row, Row> {
  const owned = houses.filter(({ _id }) => purpose?.kind === "refinance" || _id !== subjectPropertyId);
  // Borrowers who let their only listed house live in another one, which may have the reported mortgage.
  const onlyHome = owned.length === 1 && !isLet(owned[0]!) ? owned[0]!._id : undefined;
  const homeOf = ({ propertyId = onlyHome }: Row) => propertyId;
  const mortgages = debts.filter(
    ({ type, balance, reported, closesWithLoan }) =>
      // Members who don't know a balance may enter 0.
      MORTGAGES.includes(type) && !(reported && balance === 0) && !closesWithLoan,
  );
  const reported = mortgages.filter((debt) => debt.reported);
  // Without a report on each of its owners, a mortgage that was entered may be missing in those that are there.
  const areOwnersReported = ({ borrowerIds = [] }: Row) => borrowerIds.every((id) => reportedIds.includes(id));
  const twins = new Map<Row, Row>();
  // One without an account number beside the report's was entered, too, and the report knew it by its creditor.
  const isTaken = (each: Row) => !each.accountId !== !each.reportedAs || [...twins.values()].includes(each);
  // Otherwise the amounts have to tell: members enter numbers or complete the report's, and its next one may hide other digits.
  const hasReportedNumber = ({ accountId, reportedAs }: Row) => (accountId || "") === (reportedAs || "");
  const apart = (one: Row, other: Row) =>
    Math.abs((one.balance ?? 0) - (other.balance ?? 0)) +
    Math.abs((one.monthlyPayment ?? 0) - (other.monthlyPayment ?? 0));
  const distance = (debt: Row) => Math.min(...reported.map((each) => apart(each, debt)));
  const entered = mortgages.filter((debt) => !debt.reported).toSorted((one, other) => distance(one) - distance(other));
  // The only house on record needn't be the only one: mortgages of two owners rest on two, and so do two that a buyer has
  // entered. Until there is a report on each buyer, one of other amounts may be the other buyer's.
  const isOneDebt = (debt: Row, each: Row) =>
    (debt.propertyId !== undefined && each.propertyId !== undefined) ||
    (sharesOwner(each, debt) &&
      !isTaken(each) &&
      (isAlike(each, debt) || (hasReportedNumber(each) && (purpose?.kind === "refinance" || areOwnersReported(debt)))));
  for (const debt of entered) {
    const onHome = reported.filter((each) => homeOf(debt) !== undefined && homeOf(each) === homeOf(debt));
    const [first] = onHome;
    // A small second mortgage isn't the first one.
    const isFirst =
      first && onHome.length === 1 && isWithin(0.5, first.balance, debt.balance) && isOneDebt(debt, first);
    const [alike] = reported
      .filter(
        (each) =>
          areOwnersReported(debt) &&
          (!each.propertyId || !debt.propertyId || each.propertyId === debt.propertyId) &&
          !isTaken(each) &&
          isAlike(each, debt),
      )
      .toSorted((one, other) => apart(one, debt) - apart(other, debt));
    const twin = isFirst ? first : alike;
    if (twin) twins.set(debt, twin);
  }
  return twins;
}

/**
 * What happens to a loan's debts at closing, and on which houses they rest. `choices` has what members have decided. Without
 * a decision a new first lien takes the place of every mortgage on its home, and the sale of a house pays its liens. Both
 * need a house that is certain: a mortgage that may rest on another one stays.
 */
export function settledLiens<Row extends Debt, Home extends House>(
  debts: readonly Row[],
  choices: ReadonlyMap<Row, boolean | undefined>,
  loan: Loan<Home>,
) {
  const { purpose, lienPriorityType = "FirstLien", subjectPropertyId } = loan;
  const twins = reportedTwins(debts, loan);
  const decided = new Map(choices);
  const named = new Map(debts.map((debt) => [debt, debt.propertyId]));
  for (const [debt, twin] of twins) {
    decided.set(twin, decided.get(twin) ?? choices.get(debt));
    named.set(twin, named.get(twin) ?? debt.propertyId);
  }
  const rows = new Map(
    debts
      .filter((debt) => !twins.has(debt))
      .map((debt) => [{ ...debt, propertyId: named.get(debt), isBeingPaidOff: decided.get(debt) ?? false }, debt]),
  );
  const { homes, assumed } = homesUnderLiens([...rows.keys()], loan);
  const replaces = purpose?.kind === "refinance" && lienPriorityType === "FirstLien";
  const settled = new Map(
    [...rows].map(([row, debt]) => {
      const home = homes.get(row);
      const isCertain = home !== undefined && !assumed.has(row);
      const isOnSubject = home?._id === subjectPropertyId;
      const isReplaced = replaces && isOnSubject && MORTGAGES.includes(row.type) && row.balance !== 0;
      const isSoldFree = !isOnSubject && home !== undefined && isSold(home) && row.balance !== 0;
      const isBeingPaidOff = decided.get(debt) ?? (isCertain && (isReplaced || isSoldFree));
      return [debt, { home, isHomeAssumed: assumed.has(row), isBeingPaidOff }] as const;
    }),
  );
  return { twins, settled };
}

/** A second mortgage on the home that is bought pays for a part of it. */
export const closesWithPurchase = (
  { type, propertyId, closesWithLoan }: Omit<Lien, "isBeingPaidOff">,
  { purpose, subjectPropertyId }: Pick<Loan<House>, "purpose" | "subjectPropertyId">,
): boolean | undefined =>
  closesWithLoan ||
  (purpose?.kind === "purchase" &&
    JUNIOR_LIENS.includes(type) &&
    propertyId === subjectPropertyId &&
    propertyId !== undefined) ||
  undefined;
