import { dollarsToCents } from "@velto/utils/money";
import { type DebtType, JUNIOR_LIENS, MORTGAGES } from "../debts/debt-kinds";
import { isPaidBySale } from "../houses/homes-under-liens";
import type { ScenarioTerms } from "../scenarios/types";
import type { ResolvedFees } from "./types";

const LOAN_COST_SECTIONS = new Set([
  "OriginationCharges",
  "ServicesBorrowerDidNotShopFor",
  "ServicesBorrowerDidShopFor",
  "ServicesYouCannotShopFor",
  "ServicesYouCanShopFor",
]);

export interface ClosingCostAmounts {
  loanAmountCents: number | null;
  purchasePriceAmountCents: number | null;
  projectedPayoffsAmountCents: number | null;
  /** What other loans pay that are taken out on the home together with this one. */
  newLiensAmountCents?: number;
  /** What the seller adds. It pays for costs only. */
  sellerCreditAmountCents?: number;
  /** What else the borrower has paid or received for this closing, such as rent that counts toward the price. */
  otherCreditsAmountCents?: number;
}

interface ClosingCostSummary extends ClosingCostAmounts {
  /** Due from the borrower when positive, to the borrower when negative; null while anything is open. */
  cashToCloseAmountCents: number | null;
  totalLoanCostsAmountCents: number;
  totalOtherCostsAmountCents: number;
}

export function summarizeLoanClosingCosts(
  result: ResolvedFees,
  derivedWarnings: string[],
  amounts: ClosingCostAmounts,
): { summary: ClosingCostSummary; warnings: string[] } {
  const { charges } = result;
  const totalLoanCostsAmountCents = charges
    .filter(({ charge }) => LOAN_COST_SECTIONS.has(charge.section))
    .reduce((total, charge) => total + charge.borrowerPayableAmountCents, 0);

  const warnings = [...derivedWarnings, ...result.warnings];
  if (charges.some((charge) => charge.freshness !== "current" || charge.reviewReasons.length > 0))
    warnings.push("Review outdated quotes and charge adjustments before using cash to close.");
  if (charges.some(({ charge }) => charge.financedAmountCents))
    warnings.push("Review financed charges before calculating cash to close.");

  return {
    summary: {
      ...amounts,
      cashToCloseAmountCents: warnings.length > 0 ? null : cashToClose(result, amounts),
      totalLoanCostsAmountCents,
      totalOtherCostsAmountCents: result.borrowerPayableBeforeCreditCents - totalLoanCostsAmountCents,
    },
    warnings,
  };
}

function cashToClose(result: ResolvedFees, amounts: ClosingCostAmounts): number | null {
  const { loanAmountCents, purchasePriceAmountCents, projectedPayoffsAmountCents, newLiensAmountCents = 0 } = amounts;
  const { sellerCreditAmountCents = 0, otherCreditsAmountCents = 0 } = amounts;
  if (loanAmountCents === null || purchasePriceAmountCents === null || projectedPayoffsAmountCents === null)
    return null;
  const costs = Math.max(0, result.borrowerPayableAfterCreditCents - sellerCreditAmountCents);
  const needed = purchasePriceAmountCents + projectedPayoffsAmountCents + costs;
  return needed - loanAmountCents - newLiensAmountCents - otherCreditsAmountCents;
}

interface Payoff {
  type: DebtType;
  isBeingPaidOff: boolean;
  /** Dollars. */
  balance?: number;
  /** What the credit report says. */
  reported?: object;
  closesWithLoan?: boolean;
  isHomeKept?: boolean;
  isHomeSold?: boolean;
  /** It rests on another house than the loan's home. */
  isElsewhere?: boolean;
}

export const newLiens = (liabilities: readonly Payoff[]): number =>
  liabilities.reduce((sum, { closesWithLoan, balance = 0 }) => sum + (closesWithLoan ? dollarsToCents(balance) : 0), 0);

interface PayoffTerms extends Pick<ScenarioTerms, "purpose" | "lienPriorityType"> {
  /** Credit reports tell of every borrower's mortgages. */
  areDebtsReported: boolean;
}

/**
 * The debts that the new loan or the borrowers pay off at closing: the sale of an old home pays its own liens. A
 * refinance replaces a loan, so the sum is unknown while no mortgage is marked or its balance is missing. Only a
 * cash-out may be the first loan on a home, once the credit reports show no mortgage that may rest on it.
 */
export function projectedPayoffs(
  liabilities: readonly Payoff[],
  { purpose, lienPriorityType, areDebtsReported }: PayoffTerms,
): number | null {
  // Creditors may go on reporting a mortgage that is paid or was sold.
  const debts = liabilities.filter(({ reported, balance }) => !reported || balance !== 0);
  const paid = debts.filter((debt) => debt.isBeingPaidOff && !isPaidBySale(debt, purpose));
  const payoffs = paid.map(({ type, balance }) =>
    dollarsToCents(MORTGAGES.includes(type) ? balance || undefined : balance),
  );
  const isSecond = lienPriorityType === "SecondLien";
  const mayRestOnHome = (types: readonly DebtType[]) =>
    debts.some(({ type, isElsewhere }) => types.includes(type) && !isElsewhere);
  const isFree =
    purpose?.cashOut === "CashOut" &&
    areDebtsReported &&
    !mayRestOnHome(isSecond ? JUNIOR_LIENS : [...MORTGAGES, ...JUNIOR_LIENS]);
  // A card or credit line that is paid off, too, doesn't tell what is owed on the mortgage.
  const isPaid = (types: readonly DebtType[]) => paid.some(({ type }) => types.includes(type));
  const isReplaced = isPaid(MORTGAGES) || (isPaid(JUNIOR_LIENS) && (isSecond || !mayRestOnHome(MORTGAGES)));
  const isKnown = (purpose?.kind === "purchase" || isReplaced || isFree) && !payoffs.includes(undefined);
  return isKnown ? payoffs.reduce<number>((sum, payoff) => sum + (payoff ?? 0), 0) : null;
}
