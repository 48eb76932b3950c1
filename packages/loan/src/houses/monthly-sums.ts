import { countedCents, isGrossRent } from "@velto/income/counted-income";
import { dollarsToCents } from "@velto/utils/money";
import { MORTGAGES } from "../debts/debt-kinds";
import type { HousingCosts } from "../fees/housing-costs";
import { monthlyHousingCosts } from "../scenarios/housing";
import type { ScenarioSource, ScenarioTerms } from "../scenarios/types";
import { type House as AnyHouse, isKept, isLet, type Lien } from "./homes-under-liens";

interface Income {
  incomeType: { value: string };
  monthlyAmountCents?: number | undefined;
}

export interface Debt extends Lien {
  /** The house that it rests on. */
  homeId?: string | undefined;
  isExcluded: boolean;
  isHomeKept?: boolean;
  isHomeSold?: boolean;
}

export interface House extends AnyHouse {
  propertyType?: string;
  costs: HousingCosts;
}

interface Household {
  scenario: Pick<ScenarioTerms, "purpose" | "proposedPropertyUsageType" | "lienPriorityType">;
  incomes: readonly Income[];
  debts: readonly Debt[];
  houses: readonly House[];
  subjectPropertyId: string | undefined;
  /** What the borrowers go on paying for a home that isn't theirs. */
  ownRentCents: number;
}

type Sums = Pick<
  ScenarioSource,
  | "monthlyIncomeAmountCents"
  | "monthlyLiabilityAmountCents"
  | "subjectRentAmountCents"
  | "subjectCashFlowAmountCents"
  | "areHousingCostsInDebts"
>;

const sum = <Row>(rows: readonly Row[], cents: (row: Row) => number) =>
  rows.reduce((total, row) => total + cents(row), 0);
const paymentOf = ({ monthlyPayment = 0, isExcluded }: Debt) =>
  isExcluded ? 0 : (dollarsToCents(monthlyPayment) ?? 0);

/**
 * What the borrowers earn and owe a month beside the new loan. A house that is let counts as one sum, its rent less all that
 * it costs: the houses that they own together, the subject property by itself, since its payment depends on the rate. What
 * other homes cost beside their mortgages is owed as well.
 */
export function monthlySums({ scenario, incomes, debts, houses, subjectPropertyId, ownRentCents }: Household): Sums {
  const { purpose, proposedPropertyUsageType: usage, lienPriorityType } = scenario;
  const ofType = (type: string) => incomes.filter(({ incomeType }) => incomeType.value === type);
  const staying = debts.filter(({ isBeingPaidOff }) => !isBeingPaidOff);
  const on = ({ _id }: House) => staying.filter(({ homeId }) => homeId === _id);
  const liensOf = ({ _id }: House) => debts.filter(({ homeId }) => homeId === _id);
  const kept = houses.filter((house) => house._id !== subjectPropertyId && isKept(house, liensOf(house), scenario));
  const rented = kept.filter(isLet);
  const ownCosts = sum(kept, (house) => (isLet(house) ? 0 : costsOf(house, on(house))));

  const subject = houses.find(({ _id }) => _id === subjectPropertyId);
  const isSubjectLet = usage?.value === "Investment";
  // No agency counts the rent of a second home.
  const hasTenants = isSubjectLet || (usage?.value !== "SecondHome" && subject?.propertyType === "multiUnit");
  const gross = ofType("RealEstateOwnedGrossRentalIncome").filter(({ monthlyAmountCents }) => monthlyAmountCents);
  // The borrower of a refinanced let home owns it already: its rent may be listed with those of the other houses.
  const subjectRow = hasTenants && purpose?.kind === "refinance" ? rowOfSubject(gross, rented, subject) : undefined;
  const rent =
    (hasTenants && countedRent(subject)) ||
    sum(ofType("ProposedGrossRentForSubjectProperty"), countedCents) ||
    (subjectRow ? countedCents(subjectRow) : 0);

  const net = ofType("NetRentalIncome");
  // A borrower who buys a house to let, or for weekends, may go on living beside tenants. A stated net rent holds theirs.
  const livesOn = usage?.value !== "PrimaryResidence" && net.length === 0;
  const shared = kept.filter(
    ({ usageType, propertyType }) => livesOn && usageType === "PrimaryResidence" && propertyType === "multiUnit",
  );
  const others = gross.filter((row) => row !== subjectRow && !shared.some(isRentOf(row)));
  const rents = rentsOf(rented, others, net);
  const ownHouses = rents.cents - sum(rents.counted, (house) => sum(on(house), paymentOf) + costsOf(house, on(house)));
  const cashFlow = sum(ofType("SubjectPropertyNetCashFlow"), countedCents);
  const onSubject = isSubjectLet && subject ? on(subject) : [];

  const plain = incomes.filter((income) => !isGrossRent(income) && !NET_RENTS.includes(income.incomeType.value));
  // Files list both the gross rent of the other units and the part of it that counts.
  const besides = isSubjectLet ? [ownHouses] : [ownHouses, cashFlow || rent];
  const income = sum(plain, countedCents) + sum(shared, countedRent) + sum(besides, (cents) => Math.max(0, cents));
  const owed = staying.filter((debt) => !onSubject.includes(debt) && !rented.some(({ _id }) => _id === debt.homeId));
  return {
    monthlyIncomeAmountCents: plain.length === 0 && income === 0 ? undefined : income,
    monthlyLiabilityAmountCents:
      ownRentCents + ownCosts + sum(owed, paymentOf) + sum(besides, (cents) => Math.max(0, -cents)),
    ...(isSubjectLet &&
      (cashFlow === 0
        ? { subjectRentAmountCents: rent - sum(onSubject, paymentOf) }
        : { subjectCashFlowAmountCents: cashFlow })),
    // The payment of the first mortgage holds them already.
    areHousingCostsInDebts:
      lienPriorityType === "SecondLien" &&
      staying.some(
        ({ type, homeId, closesWithLoan, isExcluded }) =>
          MORTGAGES.includes(type) && homeId === subjectPropertyId && !closesWithLoan && !isExcluded,
      ),
  };
}

/** Net rents, stated after the house's own costs. */
const NET_RENTS = ["NetRentalIncome", "SubjectPropertyNetCashFlow"];

const countedRent = (house: House | undefined) =>
  countedCents({
    incomeType: { value: "RealEstateOwnedGrossRentalIncome" },
    monthlyAmountCents: dollarsToCents(house?.grossRentalIncome),
  });

const isRentOf =
  ({ monthlyAmountCents }: Income) =>
  (house: House | undefined) =>
    dollarsToCents(house?.grossRentalIncome) === monthlyAmountCents;

/** The listed rent that the other let houses leave to the refinanced home. */
function rowOfSubject(listed: readonly Income[], rented: readonly House[], subject: House | undefined) {
  const open = rented.filter(({ grossRentalIncome }) => !grossRentalIncome);
  if (listed.length <= open.length) return undefined;
  return listed.find((row) => isRentOf(row)(subject)) ?? listed.find((row) => !rented.some(isRentOf(row)));
}

/**
 * The rents of let houses, and the houses whose costs are to be taken off. Members and files write a rent down with the
 * house, among the incomes or in both places: there it stands for the houses without one of their own.
 */
function rentsOf(rented: readonly House[], listed: readonly Income[], net: readonly Income[]) {
  const own = rented.filter(({ grossRentalIncome }) => grossRentalIncome);
  const open = rented.filter((house) => !own.includes(house));
  const isToldTwice = rented.length > 0 && open.length === 0;
  const others = isToldTwice
    ? []
    : listed.length > open.length
      ? listed.filter((row) => !own.some(isRentOf(row)))
      : listed;
  const netCents = sum(net, countedCents);
  // A net rent already has the house's costs taken off.
  const counted = netCents === 0 ? rented : isToldTwice ? [] : [...own, ...open.slice(0, others.length)];
  return { cents: netCents + sum(others, countedCents) + sum(counted, countedRent), counted };
}

/** In cents a month, beside its liens. A mortgage's payment holds taxes and insurance. */
export function costsOf(
  { costs, estimatedValue }: Pick<House, "costs" | "estimatedValue">,
  liens: readonly Pick<Debt, "type" | "isBeingPaidOff">[],
): number {
  const housing = monthlyHousingCosts({ scenario: {}, property: { costs }, at: 0 }, estimatedValue);
  const { monthlyTax = 0, monthlyInsurance, monthlyHoa, monthlyOther } = housing;
  const isMortgaged = liens.some(({ type, isBeingPaidOff }) => MORTGAGES.includes(type) && !isBeingPaidOff);
  const dues = monthlyHoa + monthlyOther + (isMortgaged ? 0 : monthlyTax + monthlyInsurance);
  return dollarsToCents(dues) ?? 0;
}
