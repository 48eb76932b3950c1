import type { LoanFile } from "@velto/mismo/write-loan";
import { debtRatio, investorRatio } from "@velto/pricing/investor-ratio";
import { pricingFacts } from "@velto/pricing/pricing-facts";
import { centsToDollars, dollarsToCents } from "@velto/utils/money";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { UnderwritingOrder } from "../../partners/underwriting";
import { lpaVerificationServices, underwritingConnection } from "../connections/underwritingLogins";
import { loanFileOf } from "../loan/loanFile";
import { closingCosts } from "../pricing/closingCosts";
import { scenarioSource } from "../pricing/scenarioSource";
import { findingsOf } from "./runOptions";
import { rowsOfLoan } from "../rows";

/** An address by which a home is known again, however it is written. */
export const homeKey = (
  home: Partial<Pick<Doc<"loanProperties">, "streetAddress" | "unitNumber" | "city" | "state">> | null,
): string | undefined =>
  home
    ? [home.streetAddress, home.unitNumber, home.city, home.state]
        .join(" ")
        .toLowerCase()
        .split(/[^a-z0-9]+/)
        .filter(Boolean)
        .join(" ")
    : undefined;

/** With the file's facts in place of the file: its taxpayer numbers are still sealed. */
export type Submission = Omit<UnderwritingOrder, "login" | "loanFile"> & { file: LoanFile };

/** What the agency judges, from the same source as every other figure of the scenario. */
export async function submissionOf(
  ctx: QueryCtx,
  finding: Pick<Doc<"ausFindings">, "orgId" | "loanId" | "scenarioId" | "provider">,
) {
  const [loan, stored] = await Promise.all([ctx.db.get(finding.loanId), ctx.db.get(finding.scenarioId)]);
  const connection = await underwritingConnection(ctx, finding.orgId, finding.provider);
  if (!loan || !stored || !connection) return null;
  const agency = finding.provider === "freddie-mac" ? "lpa" : "du";
  // Each of them counts student loans in deferment by its own rule.
  const scenario = { ...stored, qualification: { ...stored.qualification, activeGse: agency } as const };
  const [home, source, costs, earlier, file, assets] = await Promise.all([
    loan.subjectPropertyId ? ctx.db.get(loan.subjectPropertyId) : null,
    scenarioSource(ctx, loan, scenario),
    closingCosts(ctx, loan, scenario),
    findingsOf(ctx, loan._id),
    loanFileOf(ctx, loan, scenario),
    rowsOfLoan(ctx, "loanAssets", loan._id),
  ]);
  const { facts, shownLtvPercent } = pricingFacts(source);
  const { monthlyIncomeAmountCents: incomeCents = 0, monthlyLiabilityAmountCents: debtCents = 0 } = source;
  const loanAmount = centsToDollars(scenario.baseLoanAmountCents ?? scenario.noteAmountCents);
  // Agencies count all that they are told of, and ask for its papers. What was paid into another account counts there.
  const counted = assets.filter(({ depositedIntoAssetId }) => !depositedIntoAssetId);
  const assetCents = counted.reduce((cents, { amount = 0 }) => cents + dollarsToCents(amount), 0);
  const { cashToCloseAmountCents } = costs.working.summary;
  const requiredCents = cashToCloseAmountCents === null ? undefined : Math.max(0, cashToCloseAmountCents);
  const ratio = (percent: number | undefined) => (percent === undefined ? undefined : debtRatio(percent, agency));
  const { dtiPercent, occupancy } = facts;
  // What the home that they live in takes of the income. A loan on another one doesn't tell.
  const housingPercent =
    dtiPercent === undefined || occupancy !== "primary" ? undefined : dtiPercent - (debtCents / incomeCents) * 100;
  const submission: Submission = {
    provider: finding.provider,
    scenarioName: scenario.name ?? "",
    caseIdentifier: earlier.find(
      ({ provider, status, caseIdentifier }) =>
        provider === finding.provider && status === "success" && caseIdentifier !== undefined,
    )?.caseIdentifier,
    file,
    verificationServices:
      finding.provider === "freddie-mac" ? await lpaVerificationServices(ctx, finding.orgId) : undefined,
  };
  const qualification: NonNullable<Doc<"ausFindings">["qualification"]> = {
    usedCreditScore: source.qualifyingCreditScore,
    housingExpenseRatio: ratio(housingPercent),
    totalDebtExpenseRatio: ratio(dtiPercent),
    loanToValueRatio: shownLtvPercent === undefined ? undefined : investorRatio(shownLtvPercent),
    totalLoanAmount: loanAmount,
    totalMonthlyIncome: centsToDollars(source.monthlyIncomeAmountCents),
    totalLiabilitiesMonthlyPayment: centsToDollars(source.monthlyLiabilityAmountCents),
    totalVerifiedAssets: assetCents / 100,
    totalRequiredFunds: centsToDollars(requiredCents),
    totalVerifiedReserves: requiredCents === undefined ? undefined : Math.max(0, assetCents - requiredCents) / 100,
    home: homeKey(home),
    purpose: facts.loanPurpose,
    occupancy,
  };
  return { submission, qualification, connection };
}
