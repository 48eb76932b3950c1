import type { api } from "@velto/backend/convex/_generated/api";
import { CREDIT_SCORE_MODEL_LABELS } from "@velto/definitions/loan-definitions";
import { debtRatio, investorRatio } from "@velto/pricing/investor-ratio";
import { LOCALE } from "@velto/utils/locale";
import { wholeDollarText } from "@velto/utils/money";
import type { FunctionReturnType } from "convex/server";

export type PricingSummary = FunctionReturnType<typeof api.loanScenarioPricing.summary>;

/** In the order in which they stand. */
export const summaryItems = {
  product: "Product",
  rate: "Rate",
  fico: "Credit Score",
  ltv: "LTV",
  dti: "DTI",
  piti: "PITI",
  loanAmount: "Loan Amount",
  cashToClose: "Cash to Close",
} as const;
export type SummaryField = keyof typeof summaryItems;

const percent = new Intl.NumberFormat(LOCALE, { maximumFractionDigits: 2 });

export const threeDecimals = (value: number): string => value.toFixed(3);

const percentText = (value: number | null, label: string) =>
  value === null ? `No ${label}` : `${percent.format(value)}% ${label}`;

export const NO_CREDIT_SCORE = "No Credit Score";

export const metricTexts = ({
  creditScore,
  creditModel,
  withoutScore,
  ratePercent,
  ltvPercent,
  monthlyPayment,
  productName,
}: PricingSummary) => ({
  fico:
    creditScore === null
      ? NO_CREDIT_SCORE
      : [
          `${creditScore} ${creditModel ? CREDIT_SCORE_MODEL_LABELS[creditModel] : summaryItems.fico}`,
          ...(withoutScore.length > 0 ? [`${withoutScore.join(" & ")} missing`] : []),
        ].join(", "),
  hasRate: ratePercent !== null,
  ltv: percentText(ltvPercent === null ? null : investorRatio(ltvPercent), summaryItems.ltv),
  piti: monthlyPayment === null ? "Pending payment" : `${wholeDollarText(monthlyPayment)} PITI`,
  product: productName ?? "No product",
  rate: ratePercent === null ? "Unselected" : threeDecimals(ratePercent),
});

/** The ratio that the loan qualifies on: debts to income, or rent to debt service. */
export function ratioText({ usesDscr, dscr, dtiPercent, activeGse }: PricingSummary): string {
  if (usesDscr) return dscr === null ? "Pending DSCR" : `${threeDecimals(dscr)} DSCR`;
  return percentText(dtiPercent === null ? null : debtRatio(dtiPercent, activeGse), summaryItems.dti);
}

export const loanAmountText = (cents: number | undefined): string =>
  cents === undefined ? "No Loan Amount" : `${wholeDollarText(cents / 100)} Loan Amount`;

export function cashToCloseText(cents: number | null | undefined): string {
  if (cents === null || cents === undefined) return "Cash to close pending";
  if (cents === 0) return "$0 due";
  return `${wholeDollarText(Math.abs(cents) / 100)} ${cents > 0 ? "from" : "to"} Borrower`;
}
