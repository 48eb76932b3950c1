import { JUNIOR_LIENS, MORTGAGES } from "../debts/debt-kinds";
import type { ScenarioTerms } from "../scenarios/types";
import { type Homes, homesUnderLiens, type House, isSold, type Lien } from "./homes-under-liens";

interface Debt extends Omit<Lien, "isBeingPaidOff"> {
  /** The figures of a credit report. */
  reported?: object;
}

interface Loan<Home extends House> extends Homes<Home>, Pick<ScenarioTerms, "lienPriorityType"> {}

/** Of roughly the same size, as far as both balances are known: a small second mortgage isn't the first one. */
const isOfSameSize = ({ balance: one }: Debt, { balance: other }: Debt) =>
  !one || !other || Math.max(one, other) <= 2 * Math.min(one, other);

/**
 * A house has one first mortgage. One that a member has entered, or a loan file has brought, is the same debt as the one
 * that the credit report has for the same house, whatever its servicer is called there. Gives the reported one for each.
 */
function reportedTwins<Row extends Debt, Home extends House>(
  debts: readonly Row[],
  { houses, subjectPropertyId, purpose }: Loan<Home>,
): Map<Row, Row> {
  const owned = houses.filter(({ _id }) => purpose?.kind === "refinance" || _id !== subjectPropertyId);
  const onlyHome = owned.length === 1 ? owned[0]!._id : undefined;
  const homeOf = ({ propertyId = onlyHome }: Row) => propertyId;
  const mortgages = debts.filter(
    (debt) => MORTGAGES.includes(debt.type) && debt.balance !== 0 && !debt.closesWithLoan && homeOf(debt),
  );
  const twins = new Map<Row, Row>();
  for (const debt of mortgages) {
    if (debt.reported) continue;
    const reported = mortgages.filter((each) => each.reported && homeOf(each) === homeOf(debt));
    if (reported.length === 1 && isOfSameSize(reported[0]!, debt)) twins.set(debt, reported[0]!);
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
  for (const [debt, twin] of twins) decided.set(twin, decided.get(twin) ?? choices.get(debt));
  const rows = new Map(
    debts
      .filter((debt) => !twins.has(debt))
      .map((debt) => [{ ...debt, isBeingPaidOff: decided.get(debt) ?? false }, debt]),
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
