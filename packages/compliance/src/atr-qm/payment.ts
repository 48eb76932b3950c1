/** Monthly principal and interest, by the direct formula and without checks. */
export function calculateAmortizingPayment(balance: number, annualRate: number, months: number): number {
  const rate = annualRate / 1200;
  if (rate === 0) return balance / months;
  return (balance * rate) / (1 - (1 + rate) ** -months);
}

/** The same payment, exact for very small rates too; fails when the result leaves the numeric range. */
export function amortizingPayment(balance: number, annualRate: number, months: number): number {
  const rate = annualRate / 1200;
  const payment = rate === 0 ? balance / months : (balance * rate) / -Math.expm1(-months * Math.log1p(rate));
  if (!Number.isFinite(payment)) throw new TypeError("QM underwriting payment exceeds the supported numeric range.");
  return payment;
}

interface DscrDebtServiceInput {
  /** Dollars. */
  loanAmount: number;
  /** Percent a year. */
  qualifyingRate: number;
  amortizationMonths: number;
  /** Dollars a month. */
  monthlyHousingCosts: number;
  denominator: "PITIA" | "ITIA";
  interestOnly: boolean;
}

/** Monthly debt service that rent is divided by, or nothing while an input is missing. */
export function calculateDscrDebtService(input: DscrDebtServiceInput): number | undefined {
  const { loanAmount, qualifyingRate, amortizationMonths, monthlyHousingCosts, denominator, interestOnly } = input;
  if (!isAmount(loanAmount) || loanAmount === 0 || !isAmount(qualifyingRate) || !isAmount(monthlyHousingCosts)) return;
  if (!Number.isInteger(amortizationMonths) || amortizationMonths <= 0) return;
  if (denominator === "ITIA" && !interestOnly) return;
  const payment =
    denominator === "ITIA"
      ? (loanAmount * qualifyingRate) / 1200
      : calculateAmortizingPayment(loanAmount, qualifyingRate, amortizationMonths);
  const debtService = payment + monthlyHousingCosts;
  return Number.isFinite(debtService) && debtService > 0 ? debtService : undefined;
}

const isAmount = (value: number) => Number.isFinite(value) && value >= 0;
