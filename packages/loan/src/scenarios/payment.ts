import { mortgageInsuranceSchedule } from "@velto/compliance/atr-qm/mortgage-insurance-schedule";
import { calculateAmortizingPayment, calculateDscrDebtService } from "@velto/compliance/atr-qm/payment";
import type { DebtSums, MonthlyHousingCosts, ScenarioPayment, ScenarioSource } from "./types";
import type { ScenarioValues } from "./values";

/** Above this LTV a conventional loan carries mortgage insurance, whose premium has to be stated or estimated. */
export const INSURANCE_FREE_LTV = 80;

export interface PaymentBasis {
  source: ScenarioSource;
  values: ScenarioValues;
  housing: MonthlyHousingCosts;
  singleUnitPrincipalDwelling: boolean;
}

const amortizationTerm = ({ scenario }: ScenarioSource) =>
  scenario.amortizationTermMonths ?? scenario.maturityTermMonths;

/** In months. The schedules have an entry for each month: an endless term would end the process that works it out. */
const LONGEST_TERM = 600;

const isTerm = (months: number | undefined): months is number =>
  Number.isSafeInteger(months) && months! > 0 && months! <= LONGEST_TERM;

/** The monthly payment at a note rate, or nothing while one of its parts is unknown. */
export function paymentAtRate(basis: PaymentBasis, rate: number): ScenarioPayment | undefined {
  const { scenario } = basis.source;
  const { noteAmount, loanAmount, ltvPercent } = basis.values;
  const { monthlyTax, monthlyInsurance, monthlyHoa, monthlyAdditionalInsurance, monthlyOther } = basis.housing;
  const amortization = amortizationTerm(basis.source);
  const family = scenario.program?.family;
  const term = scenario.maturityTermMonths ?? amortization;
  if (!noteAmount || !loanAmount || !isTerm(amortization) || !isTerm(term)) return;
  if (monthlyTax === undefined || scenario.interestOnlyTermMonths === undefined || !scenario.rate) return;
  if (!family || family === "other" || !Number.isFinite(rate) || rate < 0) return;
  const premiumStated = scenario.mortgageInsuranceMonthlyAmountCents !== undefined;
  const needsPremium =
    family === "usda" || (family === "conventional" && (ltvPercent === undefined || ltvPercent > INSURANCE_FREE_LTV));
  if (needsPremium && !premiumStated) return;

  const interestOnly = scenario.interestOnlyTermMonths > 0;
  const [mortgageInsurance = 0] = mortgageInsuranceSchedule({
    baseLoanAmount: loanAmount,
    loanAmount: noteAmount,
    monthlyAmount: (scenario.mortgageInsuranceMonthlyAmountCents ?? 0) / 100,
    noteRatePercent: rate,
    originalValue: basis.values.propertyValue,
    program: family,
    singleUnitPrincipalDwelling: basis.singleUnitPrincipalDwelling,
    termInMonths: term,
    useOriginalAmortization:
      !interestOnly && amortization === term && (scenario.rate.kind === "fixed" || family === "fha"),
  });
  const principalAndInterest = interestOnly
    ? (noteAmount * rate) / 1200
    : calculateAmortizingPayment(noteAmount, rate, amortization);
  const housing = monthlyTax + monthlyInsurance + monthlyHoa + monthlyOther + mortgageInsurance;
  const piti = principalAndInterest + monthlyTax + monthlyInsurance + monthlyAdditionalInsurance + mortgageInsurance;
  return {
    principalAndInterest,
    mortgageInsurance,
    housing,
    piti,
    pitia: piti + monthlyHoa,
    total: principalAndInterest + housing,
  };
}

/** What the ratio of debts to income is made of, at the rate that the borrower must qualify with. */
export function debtSums(basis: PaymentBasis, rate: number): DebtSums | undefined {
  const { scenario, monthlyIncomeAmountCents, monthlyLiabilityAmountCents } = basis.source;
  const { subjectRentAmountCents = 0, subjectCashFlowAmountCents, areHousingCostsInDebts } = basis.source;
  const { noteAmount } = basis.values;
  const qualifyingRate = qualifyingRateOf(basis.source, rate);
  const payment = paymentAtRate(basis, qualifyingRate);
  if (!payment || !monthlyIncomeAmountCents || monthlyIncomeAmountCents < 0) return;
  if (monthlyLiabilityAmountCents === undefined) return;
  const amortization = amortizationTerm(basis.source);
  const fullyAmortizing = scenario.qualification?.qualifyingPaymentBasis === "fullyAmortizing";
  const qualifyingPayment =
    fullyAmortizing && noteAmount && amortization
      ? calculateAmortizingPayment(noteAmount, qualifyingRate, amortization) + payment.housing
      : payment.total;
  const { monthlyTax = 0, monthlyInsurance } = basis.housing;
  const housing = (qualifyingPayment - (areHousingCostsInDebts ? monthlyTax + monthlyInsurance : 0)) * 100;
  return {
    incomeAmountCents: monthlyIncomeAmountCents,
    debtAmountCents: monthlyLiabilityAmountCents,
    homeAmountCents: subjectCashFlowAmountCents ?? subjectRentAmountCents - housing,
  };
}

/** Debt-to-income ratio in percent. */
export function debtRatioPercent(sums: DebtSums | undefined): number | undefined {
  if (!sums) return;
  const { incomeAmountCents, debtAmountCents, homeAmountCents: home } = sums;
  return ((debtAmountCents + Math.max(0, -home)) / (incomeAmountCents + Math.max(0, home))) * 100;
}

/** It is read by people: 6.03 and 2 make a hair more than 8.03. */
export const qualifyingRateOf = (
  { scenario, qualifyingMarginPercent = 0 }: Pick<ScenarioSource, "scenario" | "qualifyingMarginPercent">,
  noteRate: number,
): number => scenario.qualification?.qualifyingRatePercent ?? Number((noteRate + qualifyingMarginPercent).toFixed(3));

/** Rent over debt service, for loans that qualify on the property's own income. */
export function calculateDscr(basis: PaymentBasis, rate: number): number | undefined {
  const { scenario, property } = basis.source;
  const { qualifyingRatePercent, incomeMethod } = scenario.qualification ?? {};
  const qualifyingRate = qualifyingRatePercent ?? (scenario.rate?.kind === "fixed" ? rate : undefined);
  const amortizationMonths = amortizationTerm(basis.source);
  const loanAmount = basis.values.noteAmount;
  if (qualifyingRate === undefined || !loanAmount || !amortizationMonths || !incomeMethod?.denominator) return;
  const payment = paymentAtRate(basis, qualifyingRate);
  const rent =
    incomeMethod.acceptedMonthlyRentAmountCents ?? adjustedRent(property, incomeMethod.rentAdjustmentPercent);
  if (!payment || rent === undefined) return;
  const debtService = calculateDscrDebtService({
    amortizationMonths,
    denominator: incomeMethod.denominator,
    interestOnly: (scenario.interestOnlyTermMonths ?? 0) > 0,
    loanAmount,
    monthlyHousingCosts: payment.housing,
    qualifyingRate,
  });
  return debtService === undefined ? undefined : rent / 100 / debtService;
}

function adjustedRent(property: ScenarioSource["property"], adjustmentPercent: number | undefined) {
  const gross = property?.grossMonthlyRentAmountCents;
  if (gross === undefined || adjustmentPercent === undefined) return;
  return gross * (1 - adjustmentPercent / 100);
}
