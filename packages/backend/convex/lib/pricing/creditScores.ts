import type { CREDIT_SCORE_MODELS } from "@velto/definitions/loan-definitions";
import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { peopleOf } from "../loan/loanPeople";

type CreditRequest = Doc<"creditRequests">;
export type CreditScoreModel = (typeof CREDIT_SCORE_MODELS)[number];

/** Lenders take a report for four months. */
const LONGEST_USE = 120 * 86_400_000;

export const madeAt = ({ requestedAt, _creationTime }: CreditRequest): number => requestedAt ?? _creationTime;

/** Whether lenders still accept the report. */
export const isCurrent = (report: CreditRequest, at: number): boolean => at - madeAt(report) <= LONGEST_USE;

/** The newest report of each borrower that still counts; null for a borrower without one. */
export const currentReports = (
  requests: readonly CreditRequest[],
  borrowerIds: readonly Id<"loanPeople">[],
  at: number,
): (CreditRequest | null)[] => onlyCurrent(latestReports(requests, borrowerIds), at);

export const onlyCurrent = (reports: readonly (CreditRequest | null)[], at: number): (CreditRequest | null)[] =>
  reports.map((report) => (report && isCurrent(report, at) ? report : null));

/** The newest report of each borrower, however old it is. */
export function latestReports(
  requests: readonly CreditRequest[],
  borrowerIds: readonly Id<"loanPeople">[],
): (CreditRequest | null)[] {
  const usable = requests
    .filter((request) => request.status === "success")
    .toSorted((a, b) => madeAt(b) - madeAt(a) || b._creationTime - a._creationTime);
  return borrowerIds.map((id) => {
    for (const request of usable) {
      const report = request.borrowerIds.includes(id) ? reportOn(request, id, borrowerIds) : null;
      if (report) return report;
    }
    return null;
  });
}

/**
 * What a report says of one borrower. Where it tells only joint scores, they end with the first of its people who
 * leaves the loan: whose scores they are can't be told any more.
 */
function reportOn(
  request: CreditRequest,
  id: Id<"loanPeople">,
  borrowerIds: readonly Id<"loanPeople">[],
): CreditRequest | null {
  const own = request.ownScores?.find(({ borrowerId }) => borrowerId === id);
  if (!own) return request.borrowerIds.every((each) => borrowerIds.includes(each)) ? request : null;
  const { experianScore, equifaxScore, transUnionScore, modelScores } = own;
  return { ...request, experianScore, equifaxScore, transUnionScore, modelScores };
}

/** Lenders use the middle one of three bureau scores, the lower one of two. */
function middleScore({ experianScore, equifaxScore, transUnionScore }: CreditRequest): number | undefined {
  const scores = [experianScore, equifaxScore, transUnionScore].filter((score) => score !== undefined);
  return scores.toSorted((a, b) => a - b)[Math.floor((scores.length - 1) / 2)];
}

function scoreOf(report: CreditRequest, model: CreditScoreModel): number | undefined {
  return model === "classicFico" ? middleScore(report) : report.modelScores?.[model];
}

/** The lowest score among the borrowers. A model that doesn't cover all of them has none. */
export function qualifyingScore(
  reports: readonly (CreditRequest | null)[],
  model: CreditScoreModel,
): number | undefined {
  const scores = reports.map((report) => (report ? scoreOf(report, model) : undefined));
  const known = scores.filter((score) => score !== undefined);
  return known.length > 0 && known.length === scores.length ? Math.min(...known) : undefined;
}

/**
 * The score that prices rest on: the lowest known one, also while somebody's is missing or from an old report. An unknown
 * score must never make a loan cheaper. Where a model doesn't cover all who have a report, the classic one does.
 */
export function pricingScore(
  reports: readonly (CreditRequest | null)[],
  model: CreditScoreModel,
): { model: CreditScoreModel; score: number } | undefined {
  const known = reports.filter((report) => report !== null);
  const score = qualifyingScore(known, model);
  if (score !== undefined) return { model, score };
  const scores = known.flatMap((report) => middleScore(report) ?? []);
  return scores.length > 0 ? { model: "classicFico", score: Math.min(...scores) } : undefined;
}

/** The reports that still count, one for each borrower. */
export const reportsOf = async (ctx: QueryCtx, loanId: Id<"newLoans">, at: number): Promise<(CreditRequest | null)[]> =>
  onlyCurrent(await latestReportsOf(ctx, loanId), at);

/** The reports on which the loan's prices rest, one for each borrower. */
export async function latestReportsOf(ctx: QueryCtx, loanId: Id<"newLoans">): Promise<(CreditRequest | null)[]> {
  const [people, requests] = await Promise.all([
    peopleOf(ctx, loanId),
    ctx.db
      .query("creditRequests")
      .withIndex("by_loanId", (q) => q.eq("loanId", loanId))
      .collect(),
  ]);
  const borrowerIds = people.filter(({ borrower }) => borrower).map(({ _id }) => _id);
  return latestReports(requests, borrowerIds);
}

/** Whether a chosen model rests on current reports, and on those of every borrower. */
export const restsOn = (
  { reportIds }: { reportIds: readonly Id<"creditRequests">[] },
  reports: readonly (CreditRequest | null)[],
): boolean => reports.every((report) => report !== null && reportIds.includes(report._id));

/** What investors tell apart. */
export const creditModelFact = (model: CreditScoreModel): NonNullable<PricingInputs["creditScoreModel"]> =>
  model === "vantageScore4" ? "vantage" : "fico";
