import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import { LIEN_PRIORITY_TYPES } from "@velto/loan/vocabulary/loan-fields";
import type { HousingCostKey } from "@velto/loan/fees/housing-costs";
import { OCCUPANCIES, PURPOSES } from "@velto/loan/scenarios/choices";
import { catalogInputKey } from "@velto/loan/scenarios/pricing-answers";
import { centsToDollars, percentOfCents } from "@velto/utils/money";
import { present } from "@velto/utils/present";
import type { NewScenario } from "../loan/createLoan";
import { creditsOf } from "./credits";
import { cents, count, known, worth } from "./facts";
import type { NewRow } from "../rows";

type Terms = Mismo34Loan["loanSetup"];

const percent = (rate: number | undefined) => (rate && rate > 0 && rate < 100 ? rate : undefined);

/** With the digits that it takes for the sum to be the file's again. */
function pointsPercent(points: number, loanCents: number): number {
  const percents = [3, 4, 5, 6, 7, 8, 9].map((digits) => Number(((points / loanCents) * 100).toFixed(digits)));
  return percents.find((percent) => percentOfCents(loanCents, percent) === points) ?? percents.at(-1)!;
}

/** What the rate was agreed for: the loan goes on with it, and cash to close follows from both. */
function importedPrice(
  { loanSetup }: Mismo34Loan,
  { lenderCreditAmountCents }: ReturnType<typeof creditsOf>,
): NewScenario["pricing"] {
  const { loanAmount, discountPointsTotalAmount } = loanSetup;
  const points = cents(discountPointsTotalAmount);
  const price = present({
    collectedPointsPercent: points && loanAmount ? pointsPercent(points, Math.round(loanAmount * 100)) : undefined,
    lenderCreditAmountCents,
  });
  return Object.keys(price).length > 0 ? price : undefined;
}

/** With what is financed on top. It is estimated where a file leaves it out, or prints nothing as 0.00. */
function noteAmountOf({ loanAmount, noteAmount, urla }: Terms): number | undefined {
  const { miAndFundingFeeTotalAmount: total, miAndFundingFeeFinancedAmount: financed = total && 0 } = urla ?? {};
  const [base, note, fee] = [worth(loanAmount), worth(noteAmount), worth(financed)];
  if (!base) return undefined;
  if (fee) return base + fee;
  const isFree = note === base && financed === 0;
  return note && (note > base || isFree) ? note : undefined;
}

/** Investors tell them apart by how many points the rate begins lower; each year brings one back. */
export const BUYDOWNS: Readonly<Record<number, string>> = { 12: "1-0", 24: "2-1", 36: "3-2-1" };

/** Some investors refuse them. One of another length is asked about, where it would else pass for none. */
function importedBuydown({ buydown, temporaryBuydown = buydown !== undefined }: Terms): NewScenario {
  if (!temporaryBuydown) return {};
  const durationMonths = count(buydown?.durationMonths, 600);
  const value = BUYDOWNS[durationMonths ?? 0];
  return {
    buydown: present({ durationMonths }),
    ...(value && { pricingAnswers: { [catalogInputKey("temporaryBuydown")]: { type: "enum", value } } }),
  };
}

/** Files name what an escrow account is for where it isn't for all. */
function escrowElectionOf({ hasEscrow, escrowedItems = [] }: Terms): NewScenario["escrowElection"] {
  if (hasEscrow === false) return "none";
  const holdsInsurance = escrowedItems.some((type) => /Insurance/.test(type));
  return escrowedItems.length > 0 && !holdsInsurance ? "taxesOnly" : undefined;
}

/** As loan files call it. */
export const VA_RATE_REDUCTION = "InterestRateReductionRefinanceLoan";

export const worksOf = ({ constructionLoan, construction, renovationLoan }: Terms) =>
  (constructionLoan ?? construction !== undefined)
    ? ("construction" as const)
    : renovationLoan
      ? ("renovation" as const)
      : undefined;

export function importedScenario(file: Mismo34Loan): NewScenario {
  const { loanSetup } = file;
  const { programProvider, refiOrPurchase, occupancy, amortizationType } = loanSetup;
  const termMonths = count(loanSetup.termInMonths, 600) || undefined;
  const firstChange = loanSetup.interestRateAdjustment?.interestRateLifetimeAdjustmentRule?.firstRateChangeMonthsCount;
  const noteRatePercent = percent(loanSetup.interestRate);
  const qualifyingRatePercent = percent(loanSetup.qualifyingRatePercent);
  const credits = creditsOf(file);
  const works = worksOf(loanSetup);
  const scenario: NewScenario = present({
    ...importedBuydown(loanSetup),
    // A refinance that doesn't say whether it pays out cash is one all the same.
    purpose: refiOrPurchase
      ? PURPOSES[refiOrPurchase]
      : loanSetup.loanPurposeType === "Refinance"
        ? { kind: "refinance" as const }
        : undefined,
    program: programProvider && { family: programProvider },
    baseLoanAmountCents: worth(loanSetup.loanAmount),
    noteAmountCents: noteAmountOf(loanSetup),
    purchasePriceAmountCents: worth(loanSetup.purchasePrice),
    sellerCreditAmountCents: credits.sellerCreditAmountCents,
    otherCreditsAmountCents: credits.otherCreditsAmountCents,
    replacesVaLoan: loanSetup.governmentLoan?.refinanceType === VA_RATE_REDUCTION || undefined,
    works,
    // Nobody could estimate one without a value.
    mortgageInsuranceMonthlyAmountCents: monthlyCost(loanSetup, "MIPremium") ?? (works && 0),
    rate: {
      kind: amortizationType === "AdjustableRate" ? ("adjustable" as const) : ("fixed" as const),
      noteRatePercent,
      firstRateChangeMonths: count(loanSetup.armFixedPeriodMonths ?? firstChange, 600),
    },
    maturityTermMonths: termMonths,
    // A balloon loan falls due long before its payments would have paid it off.
    amortizationTermMonths: count(loanSetup.amortizationTermInMonths, 600) || termMonths,
    pricing: importedPrice(file, credits),
    escrowElection: escrowElectionOf(loanSetup),
    lienPriorityType: known(LIEN_PRIORITY_TYPES, loanSetup.lienPriorityType),
    proposedPropertyUsageType: occupancy && { value: OCCUPANCIES[occupancy] },
    // Left out where it is the note rate, which it then follows.
    qualification:
      qualifyingRatePercent && qualifyingRatePercent !== noteRatePercent
        ? { activeGse: "du" as const, qualifyingRatePercent }
        : undefined,
  });
  if (!loanSetup.interestOnly) return scenario;
  // Where the file doesn't say for how long, the officer has to: such a loan mustn't pass for an amortizing one.
  return { ...scenario, interestOnlyTermMonths: count(loanSetup.interestOnlyTermInMonths, 600) || undefined };
}

/** What the home will cost with the new loan. Files state it by the month, and two dues as two of a kind. */
function monthlyCost({ housingExpenses = [] }: Terms, type: string): number | undefined {
  const proposed = housingExpenses.filter((item) => item.type === type && item.timingType === "Proposed");
  return worth(proposed.reduce((sum, { paymentAmount = 0 }) => sum + paymentAmount, 0));
}

/** A bill in whole dollars has lost up to six cents when a twelfth of it is written down. */
function yearlyCost(terms: Terms, type: string): number | undefined {
  const monthly = monthlyCost(terms, type);
  if (monthly === undefined) return undefined;
  const dollars = Math.round((monthly * 12) / 100) * 100;
  return Math.abs(dollars - monthly * 12) <= 6 ? dollars : monthly * 12;
}

export function importedHousingCosts({ loanSetup }: Mismo34Loan) {
  return present({
    annualPropertyTaxAmountCents: yearlyCost(loanSetup, "RealEstateTax"),
    annualInsuranceAmountCents: yearlyCost(loanSetup, "HomeownersInsurance"),
  });
}

/** Which the property's page shows in one sum. */
export const OTHER_COSTS = {
  floodInsurance: "FloodInsurance",
  supplementalInsurance: "SupplementalPropertyInsurance",
  groundRent: "GroundRent",
  leaseholdPayments: "LeaseholdPayments",
  maintenance: "MaintenanceAndMiscellaneous",
  other: "Other",
} as const satisfies Partial<Record<HousingCostKey, string>>;

/** The same costs and the remaining ones, as the property keeps them. */
export function importedPropertyCosts({ loanSetup }: Mismo34Loan) {
  const yearlyDollars = (type: string) => centsToDollars(yearlyCost(loanSetup, type));
  const otherCosts = Object.entries(OTHER_COSTS).flatMap(([key, type]) => {
    const amountCents = monthlyCost(loanSetup, type);
    return amountCents ? [[key, { amountCents, frequency: "monthly" as const }] as const] : [];
  });
  return {
    annualPropertyTaxes: yearlyDollars("RealEstateTax"),
    annualHoi: yearlyDollars("HomeownersInsurance"),
    annualHoa: yearlyDollars("HomeownersAssociationDuesAndCondominiumFees"),
    otherCosts: otherCosts.length > 0 ? Object.fromEntries(otherCosts) : undefined,
  } satisfies Partial<NewRow<"loanProperties">>;
}
