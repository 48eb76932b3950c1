import { roundToCent } from "@velto/utils/money";
import { nonnegative, positiveInteger } from "./checks";
import { calculateFhaAnnualMip, FHA_SHORT_DURATION_MONTHS } from "./fha-annual-mip";
import { amortizingPayment } from "./payment";
import { RuleError } from "@velto/utils/rule-error";

/** A conventional premium on a one-unit home ends once the balance reaches this share of the value. */
const CONVENTIONAL_CANCELLATION_SHARE = 0.78;
const FHA_DURATION_SHARE = 0.9;

export interface MortgageInsuranceScheduleInput {
  termInMonths: number;
  /** Monthly premium stated on the scenario, in dollars; 0 when there is none. */
  monthlyAmount: number;
  program: "conventional" | "fha" | "va" | "usda" | "other";
  /** Percent a year, in place of the rate of HUD's table. */
  fhaAnnualMipRate?: number;
  baseLoanAmount: number;
  /** The note amount: base loan and what is financed into it. */
  loanAmount: number;
  noteRatePercent: number;
  originalValue?: number;
  singleUnitPrincipalDwelling: boolean;
  /** The loan amortises fully over its term from the first payment on. */
  useOriginalAmortization: boolean;
}

/** Premium of each month of the term, in dollars, as it can be foreseen at origination. */
export function mortgageInsuranceSchedule(input: MortgageInsuranceScheduleInput): number[] {
  const { program } = input;
  const term = positiveInteger(input.termInMonths, "term in months");
  const monthlyAmount = nonnegative(input.monthlyAmount, "monthly mortgage insurance");
  const fhaRate = program === "fha" ? fhaAnnualRate(input) : 0;
  if (!input.useOriginalAmortization) return Array<number>(term).fill(monthlyAmount);
  if (monthlyAmount === 0 && fhaRate === 0) return Array<number>(term).fill(0);

  const { beginning, ending } = projectBalances(input);
  const duration = premiumDuration(input, ending);
  const averages = yearlyAverages(beginning);
  const noteToBase = program === "fha" ? noteToBaseRatio(input) : 1;
  return beginning.map((_, month) => {
    if (month >= duration) return 0;
    const average = averages[Math.floor(month / 12)]!;
    if (program === "fha") return roundToCent(roundToCent(roundToCent((average * fhaRate) / 100) / noteToBase) / 12);
    if (program === "usda") return roundToCent((monthlyAmount * average) / averages[0]!);
    return monthlyAmount;
  });
}

function fhaAnnualRate(input: MortgageInsuranceScheduleInput): number {
  const { baseLoanAmount, termInMonths, originalValue = 0, fhaAnnualMipRate } = input;
  // In whole cents, so that a loan of exactly 95 % of the value doesn't come out above it.
  const ltvPercent = (Math.round(baseLoanAmount * 100) / Math.round(originalValue * 100)) * 100;
  const rate =
    fhaAnnualMipRate ?? calculateFhaAnnualMip({ baseLoanAmount, termInMonths, ltvPercent }).annualRatePercent;
  return nonnegative(rate, "FHA annual mortgage insurance rate");
}

/** What is financed into the note carries no premium of its own. */
function noteToBaseRatio({ baseLoanAmount, loanAmount }: MortgageInsuranceScheduleInput): number {
  return nonnegative(baseLoanAmount, "base loan amount") === 0 ? 1 : loanAmount / baseLoanAmount;
}

function projectBalances({ loanAmount, noteRatePercent, termInMonths, program }: MortgageInsuranceScheduleInput) {
  if (nonnegative(loanAmount, "loan amount") === 0) throw new RuleError("Enter a loan amount greater than $0.");
  nonnegative(noteRatePercent, "note rate");
  const payment = roundToCent(amortizingPayment(loanAmount, noteRatePercent, termInMonths));
  const beginning: number[] = [];
  const ending: number[] = [];
  let balance = loanAmount;
  for (let month = 0; month < termInMonths; month++) {
    beginning.push(balance);
    const interest =
      program === "fha"
        ? roundToCent(roundToCent(balance * noteRatePercent) / 1200)
        : (balance * noteRatePercent) / 1200;
    balance = Math.max(0, balance + interest - payment);
    ending.push(balance);
  }
  return { beginning, ending };
}

function premiumDuration(input: MortgageInsuranceScheduleInput, ending: number[]): number {
  const { program, termInMonths, originalValue = 0, baseLoanAmount, singleUnitPrincipalDwelling } = input;
  if (program === "conventional" && singleUnitPrincipalDwelling) {
    const midTerm = Math.floor(termInMonths / 2);
    const paidDown =
      originalValue > 0
        ? ending.findIndex((balance) => balance <= originalValue * CONVENTIONAL_CANCELLATION_SHARE)
        : -1;
    return paidDown === -1 ? midTerm : Math.min(midTerm, paidDown);
  }
  if (program === "fha" && originalValue > 0 && baseLoanAmount <= roundToCent(originalValue * FHA_DURATION_SHARE))
    return Math.min(termInMonths, FHA_SHORT_DURATION_MONTHS);
  return termInMonths;
}

/** A final part of a year averages its own months only. */
function yearlyAverages(balances: number[]): number[] {
  const averages: number[] = [];
  for (let start = 0; start < balances.length; start += 12) {
    const year = balances.slice(start, start + 12);
    averages.push(year.reduce((sum, balance) => sum + balance, 0) / year.length);
  }
  return averages;
}
