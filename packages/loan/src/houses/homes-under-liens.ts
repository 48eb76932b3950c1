import { type DebtType, JUNIOR_LIENS, MORTGAGES } from "../debts/debt-kinds";
import type { ScenarioTerms } from "../scenarios/types";

export interface House {
  _id: string;
  usageType?: string;
  /** Dollars a month. */
  grossRentalIncome?: number;
  /** Dollars. */
  estimatedValue?: number;
}

export interface Lien {
  type: DebtType;
  balance?: number;
  monthlyPayment?: number;
  /** The house that somebody or a loan file has named. */
  propertyId?: string;
  closesWithLoan?: boolean;
  isBeingPaidOff: boolean;
}

export interface Homes<Home extends House> extends Pick<ScenarioTerms, "purpose"> {
  /** All that the loan knows of, the subject property included. */
  houses: readonly Home[];
  subjectPropertyId: string | undefined;
}

/** Without a word on its use, a house with tenants is let. */
export const isLet = ({ usageType, grossRentalIncome = 0 }: House): boolean =>
  usageType === "Investment" || (usageType === undefined && grossRentalIncome > 0);

/**
 * The house that each lien rests on. Where nobody has named it, a refinance pays off what rests on its own home, and the
 * greatest mortgages rest on homes that the borrowers live in, recorded or not: taken for one on a let house, such a
 * mortgage would have its rent beside it. Of several homes their main one comes first, then the most valuable: in which
 * order somebody has entered them says nothing.
 */
export function homesUnderLiens<Row extends Lien, Home extends House>(
  debts: readonly Row[],
  { houses, subjectPropertyId, purpose }: Homes<Home>,
): Map<Row, Home> {
  const homes = new Map<Row, Home>();
  const subject = houses.find(({ _id }) => _id === subjectPropertyId);
  const isRefinance = purpose?.kind === "refinance";
  const owned = houses.filter((house) => isRefinance || house !== subject);
  const open: Row[] = [];
  const juniors: Row[] = [];
  for (const debt of debts) {
    const { type, propertyId, balance, monthlyPayment } = debt;
    const isMortgage = MORTGAGES.includes(type);
    if (!isMortgage && !JUNIOR_LIENS.includes(type)) continue;
    // A lender that has sold its loan goes on reporting it, with nothing owed.
    if (isMortgage && balance === 0 && !(propertyId && monthlyPayment)) continue;
    const isOnSubject = debt.closesWithLoan || (isRefinance && (debt.isBeingPaidOff || !isMortgage));
    const home = houses.find(({ _id }) => _id === propertyId) ?? (isOnSubject ? subject : undefined);
    if (home) homes.set(debt, home);
    else (isMortgage ? open : juniors).push(debt);
  }
  const mortgaged = new Set([...homes].flatMap(([{ type }, home]) => (MORTGAGES.includes(type) ? home : [])));
  const rank = (house: Home) => Number(house === subject) * 2 + Number(house.usageType === "PrimaryResidence");
  const free = owned
    .filter((house) => !mortgaged.has(house))
    .toSorted((a, b) => rank(b) - rank(a) || (b.estimatedValue ?? 0) - (a.estimatedValue ?? 0));
  const [own, rented] = [free.filter((house) => !isLet(house)), free.filter(isLet)];
  const greatest = open.toSorted((a, b) => (b.monthlyPayment ?? 0) - (a.monthlyPayment ?? 0));
  // What the sale of a home pays off rests on the home that the borrowers leave.
  for (const debt of greatest.filter(({ isBeingPaidOff }) => isBeingPaidOff)) {
    const home = own.shift();
    if (home) homes.set(debt, home);
  }
  const staying = greatest.filter(({ isBeingPaidOff }) => !isBeingPaidOff);
  const left = [...own, ...rented];
  const onRecord = staying.slice(Math.max(0, staying.length - left.length));
  for (const [index, debt] of onRecord.entries()) homes.set(debt, left[index]!);
  // What else is paid off may rest on a home that is sold and not on record.
  const isOtherSold = greatest.some((debt) => debt.isBeingPaidOff && !homes.has(debt));
  if (owned.length === 1)
    for (const debt of juniors) if (!(debt.isBeingPaidOff && isOtherSold)) homes.set(debt, owned[0]!);
  return homes;
}

/** Whoever sells a home to buy another pays its liens from the sale, unless a loan file says that the home stays. */
export const isPaidBySale = (
  { type, isHomeKept, closesWithLoan }: Pick<Lien, "type" | "closesWithLoan"> & { isHomeKept?: boolean },
  purpose: ScenarioTerms["purpose"],
): boolean =>
  purpose?.kind === "purchase" &&
  [...MORTGAGES, ...JUNIOR_LIENS].includes(type) &&
  isHomeKept !== true &&
  closesWithLoan !== true;

type Payoff = Parameters<typeof isPaidBySale>[0] & Pick<Lien, "isBeingPaidOff">;

/**
 * Whether the borrowers own a house beside the new loan's home from then on, by the liens that rest on it. Nobody has two
 * main homes: a buyer's old one is left, unless its mortgage stays. What is kept becomes a second home or is let. "Other"
 * says that it is sold.
 */
export function isKept(
  house: House,
  liens: readonly Payoff[],
  { purpose, proposedPropertyUsageType: usage }: Pick<ScenarioTerms, "purpose" | "proposedPropertyUsageType">,
): boolean {
  if (house.usageType === "Other" || liens.some((lien) => lien.isBeingPaidOff && isPaidBySale(lien, purpose)))
    return false;
  const isMoving = purpose?.kind === "purchase" && usage?.value === "PrimaryResidence";
  return !isMoving || house.usageType !== "PrimaryResidence" || liens.some((lien) => !lien.isBeingPaidOff);
}
