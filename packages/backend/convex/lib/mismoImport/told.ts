/*
 * Puts into words what a member should know after an import: which stated facts found no place,
 * and which of the file's totals disagree with the ones computed here. The first needs only the
 * file, the second also a stored loan, whose closing costs it works out anew. Both fill a table of
 * named entries and then drop those with nothing to tell. The file's amounts are dollars and the
 * stored ones cents, so the latter are converted before they are compared.
 */
import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import { centsToDollars, dollarText } from "@velto/utils/money";
import { WORKS_NOT_COUNTED } from "@velto/loan/scenarios/values";
import { splitTitle } from "@velto/utils/title";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { closingCosts } from "../pricing/closingCosts";
import { isQuoted } from "../loan/feeQuotes";
import { creditsOf, paidBefore, unknownAdjustments } from "./credits";
import { month } from "./facts";

/** What bears on the loan's approval or its cash, stands in the file and has no place here. */
export function leftOut(file: Mismo34Loan): string[] {
  const { borrowers, loanSetup, subjectProperty } = file;
  const { construction, governmentLoan, urla, affordableLending } = loanSetup;
  const jobs = borrowers.flatMap(({ employers }) => employers);
  const repairs = (urla?.alterationsImprovementsAndRepairsAmount ?? 0) + (urla?.refinanceImprovementCostsAmount ?? 0);
  // The larger, not the sum, as both places may state the same works: 20,000 and 25,000 count as
  // 25,000.
  const works = Math.max(repairs, construction?.improvementCostsAmount ?? 0);
  const seller = (creditsOf(file).sellerCreditAmountCents ?? 0) / 100;
  const listed = sum(subjectProperty?.salesConcessionAmounts ?? []);
  // Concessions may be itemized, given as a total, or both. Only what exceeds the seller credit is
  // told: 9,000 against a credit of 6,000 leaves 3,000.
  const concessions = Math.max(listed, subjectProperty?.totalSalesConcessionAmount ?? 0);
  const { miAndFundingFeeTotalAmount: fee = 0, miAndFundingFeeFinancedAmount: financed = 0 } = urla ?? {};
  // A fee of 5,000 with 3,000 financed leaves 2,000 in cash. Without a financed amount the whole
  // fee counts as cash.
  const feeInCash = Math.max(0, fee - financed);
  const amounts: [name: string, amount: number | undefined][] = [
    ["repairs & improvements", works],
    ["seller's concessions", concessions > seller ? concessions - seller : 0],
    ["mortgage credit certificate", governmentLoan?.mortgageCreditCertificateAmount],
    ["upfront fee paid in cash", feeInCash],
    ["FHA premium refund", governmentLoan?.fhaMiPremiumRefundAmount],
    ...unknownAdjustments(file).map(([type, amount]): [string, number] => [splitTitle(type).toLowerCase(), amount]),
  ];
  // A job's start date is listed only if the file has one that can't be read; a missing date is
  // not reported.
  const facts: [name: string, isStated: boolean | undefined][] = [
    ["negative amortization", loanSetup.negativeAmortization],
    ["prepayment penalty", loanSetup.hasPrepaymentPenalty],
    ["affordable lending program", affordableLending?.communityLendingProductType !== undefined],
    ["business use of the home", subjectProperty?.mixedUsage],
    ["clean energy lien on the home", subjectProperty?.existingCleanEnergyLien],
    ["start date of a job", jobs.some(({ startDate }) => startDate && !month(startDate))],
  ];
  // Zero and undefined amounts disappear here, as do facts that are false or not stated.
  return [
    ...amounts.flatMap(([name, amount]) => (amount ? `${name} ${dollarText(amount)}` : [])),
    ...facts.flatMap(([name, isStated]) => (isStated ? name : [])),
  ];
}

/** Where the file's own system comes to another sum than this one, in words for the member. */
export async function differences(ctx: QueryCtx, loanId: Id<"newLoans">, file: Mismo34Loan): Promise<string[]> {
  // The loan has to be stored before this is called: the cast rules out null, and the next line
  // reads from it.
  const loan = (await ctx.db.get(loanId)) as Doc<"newLoans">;
  const scenario = loan.activeScenarioId && (await ctx.db.get(loan.activeScenarioId));
  if (!scenario) return [];
  const { source, working } = await closingCosts(ctx, loan, scenario);
  const { borrowers, loanSetup } = file;
  const incomes = borrowers.map(({ statedTotalIncomeAmount }) => statedTotalIncomeAmount);
  const cash = working.summary.cashToCloseAmountCents;
  // Until the quote is there, a sum without transfer taxes would pass for a difference.
  const isOpen = await isQuoted(ctx, loan, scenario);
  const { estimatedClosingCostsAmount: fees, prepaidItemsEstimatedAmount: prepaid } = loanSetup.urla ?? {};
  // A part of them alone is no other sum.
  const costs = fees && prepaid ? sum([fees, prepaid, loanSetup.discountPointsTotalAmount]) : 0;
  // Negative when the borrower receives money: 1,500 paid out is compared as -1,500.
  const fromBorrower =
    (loanSetup.cashFromBorrowerAtClosingAmount ?? 0) - (loanSetup.cashToBorrowerAtClosingAmount ?? 0);
  // A stated figure of 0 switches its row off, which is how the conditions below skip a
  // comparison. Borrowers' incomes are added up only if each one states a total, since a partial
  // sum would look like a difference.
  const figures: [name: string, stated: number | undefined, own: number | undefined][] = [
    [
      "Monthly income",
      loanSetup.statedMonthlyIncomeAmount || (incomes.includes(undefined) ? 0 : sum(incomes)),
      centsToDollars(source.monthlyIncomeAmountCents),
    ],
    ["Monthly debts", loanSetup.statedMonthlyDebtsAmount, centsToDollars(source.monthlyLiabilityAmountCents)],
    ["Closing costs with prepaid items", isOpen ? 0 : costs, working.borrowerPayableBeforeCreditCents / 100],
    [
      "Cash from borrower",
      isOpen || scenario.works ? 0 : fromBorrower,
      cash === null ? undefined : cash / 100 - paidBefore(file),
    ],
  ];
  const told = figures.flatMap(([name, stated, own]) => {
    // Less than a dollar apart counts as equal: 5,000.40 against 5,000 is silent, 5,001 is told. A
    // sum that can't be computed here is reported as not known yet.
    if (!stated || (own !== undefined && Math.abs(stated - own) < 1)) return [];
    return `${name}: ${dollarText(stated)} in the file, ${own === undefined ? "not known yet" : dollarText(own)} here.`;
  });
  // With works the note comes first, even if no figure differs.
  return scenario.works ? [WORKS_NOT_COUNTED, ...told] : told;
}

/**
 * A missing amount adds nothing, so an empty list gives 0.
 */
const sum = (amounts: readonly (number | undefined)[]) =>
  amounts.reduce<number>((total, amount) => total + (amount ?? 0), 0);
