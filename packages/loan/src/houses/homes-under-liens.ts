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
  /** The house that a member or a loan file has named. */
  propertyId?: string;
  closesWithLoan?: boolean;
  isBeingPaidOff: boolean;
}

export interface Homes<Home extends House> extends Pick<ScenarioTerms, "purpose"> {
  /** All houses on record, the subject property included. */
  houses: readonly Home[];
  subjectPropertyId: string | undefined;
}

const isPaidOff = ({ isBeingPaidOff }: Lien) => isBeingPaidOff;

/** Without a stated use, a house with tenants is let. */
export const isLet = ({ usageType, grossRentalIncome = 0 }: House): boolean =>
  usageType === "Investment" || (usageType === undefined && grossRentalIncome > 0);

/**
 * The house that each lien rests on. Where nobody has named it, a refinance pays off what rests on its own home, and the
 * greatest mortgages rest on homes that the borrowers live in, recorded or not: taken for one on a let house, such a
 * mortgage would have its rent beside it. Of several homes their main one comes first, then the most valuable: the order in
 * which they were entered says nothing. A house that is only likely does for sums, and for no agency: it is `assumed`.
 */
export function homesUnderLiens<Row extends Lien, Home extends House>(
  debts: readonly Row[],
  { houses, subjectPropertyId, purpose }: Homes<Home>,
): { homes: Map<Row, Home>; assumed: ReadonlySet<Row> } {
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
    // A lender that has sold the loan may go on reporting it with a balance of 0.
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
  const [paid, staying] = [greatest.filter(isPaidOff), greatest.filter((debt) => !isPaidOff(debt))];
  const assumed = new Set<Row>();
  const rest = (liens: readonly Row[], on: readonly Home[], unrecorded = 0) => {
    for (const [index, lien] of liens.slice(unrecorded, unrecorded + on.length).entries()) {
      homes.set(lien, on[index]!);
      if (liens.length > 1 || on.length > 1) assumed.add(lien);
    }
  };
  // A lien that a sale pays off rests on the home that the borrowers leave.
  rest(paid, own);
  const left = [...own.slice(paid.length), ...rented];
  rest(staying, left, Math.max(0, staying.length - left.length));
  // Where no such home is on record, they may be selling a let house.
  const [sold, debtFree] = [paid.slice(own.length), left.slice(staying.length)];
  rest(sold, debtFree, Math.max(0, sold.length - debtFree.length));
  // Other liens that are paid off may rest on a sold home that isn't on record.
  const isOtherSold = greatest.some((debt) => debt.isBeingPaidOff && !homes.has(debt));
  if (owned.length === 1)
    for (const debt of juniors) if (!(debt.isBeingPaidOff && isOtherSold)) homes.set(debt, owned[0]!);
  return { homes, assumed };
}

/** A loan file marks a sold house by its use. */
export const isSold = ({ usageType }: House): boolean => usageType === "Other";

interface SoldLien extends Pick<Lien, "type" | "closesWithLoan"> {
  isHomeKept?: boolean;
  /** The lien rests on a house that is being sold, and not on the loan's own. */
  isHomeSold?: boolean;
}

/**
 * A buyer pays the old home's liens from its sale, unless a loan file says that the home stays. In a refinance only another
 * house can be sold.
 */
export const isPaidBySale = (
  { type, isHomeKept, isHomeSold, closesWithLoan }: SoldLien,
  purpose: ScenarioTerms["purpose"],
): boolean =>
  (purpose?.kind === "purchase" || isHomeSold === true) &&
  [...MORTGAGES, ...JUNIOR_LIENS].includes(type) &&
  isHomeKept !== true &&
  closesWithLoan !== true;

type Payoff = SoldLien & Pick<Lien, "isBeingPaidOff">;

/**
 * Whether the borrowers go on owning a house beside the loan's home, by the liens that rest on it. A buyer may leave an old
 * home without selling it: it costs its taxes until a member marks it as sold, or its mortgage as paid off.
 */
export const isKept = (house: House, liens: readonly Payoff[], { purpose }: Pick<ScenarioTerms, "purpose">): boolean =>
  !isSold(house) && !liens.some((lien) => lien.isBeingPaidOff && isPaidBySale(lien, purpose));
