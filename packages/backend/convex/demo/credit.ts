/*
 * Gives the demo loans their credit reports in two steps. An action first draws the report files
 * and stores them, keyed by loan key; a mutation then takes that record and inserts the credit
 * requests that point to the files. Both steps walk the same filtered loan list, and a loan's
 * position in it yields the report number, so the number printed in a file equals the one in the
 * database row. Scores, debts and borrower names are derived from the loan table.
 */
import { fullNameOf } from "@velto/loan/people/full-name";
import type { Doc } from "../_generated/dataModel";
import type { ActionCtx, MutationCtx } from "../_generated/server";
import { addDocumentFile } from "../documentProcessing";
import { borrowersOf } from "../lib/underwriting/creditOrders";
import { type StoredFile, storeReturnedFiles } from "../lib/underwriting/returnedFiles";
import { reportFiles } from "../partners/credit";
import { DAY, demoBorrowers } from "./facts";
import { debtsFor, monthsOf } from "./finances";
import { DEMO_LOANS, type DemoLoan } from "./loanTable";
import { loanWithKey } from "./loans";
import type { Demo } from "./people";

/** Two borrowers who are still comparing lenders have allowed a soft pull, which leaves no mark. */
const SOFT_PULLS = new Set(["LAK-013", "LAK-024"]);
/**
 * After its finished request this loan gets a second one that is still pending.
 */
const UNCERTAIN = "LAK-010";
/** Its report is from an earlier application and too old for lenders. */
const OUTDATED = "LAK-035";

/**
 * Leads drop out unless they allowed a soft pull. The order matters as well: both exported
 * functions pass the position in this list to referenceOf, so filtering differently in one of them
 * would separate files from rows.
 */
const withReport = DEMO_LOANS.filter(({ key, stage }) => stage !== "lead" || SOFT_PULLS.has(key));

/** The middle one is the score of the table. */
const scoresOf = ({ score }: DemoLoan) => ({
  experianScore: score,
  equifaxScore: score + 9,
  transUnionScore: score - 12,
});

/** The first borrower has the report's scores; the others' are at least as high. */
const ownScoresOf = (borrowers: readonly Doc<"loanPeople">[], scores: ReturnType<typeof scoresOf>) =>
  borrowers.map(({ _id: borrowerId }, index) => ({
    ...scores,
    borrowerId,
    ...(index > 0 && { experianScore: scores.experianScore + 20, equifaxScore: scores.equifaxScore + 20 }),
  }));

/**
 * Position 0 gives CR4100000 and position 1 gives CR4101307.
 */
const referenceOf = (index: number) => `CR${4_100_000 + index * 1307}`;

/**
 * Loans are drawn in parallel, and one failure rejects the whole call.
 */
export async function drawDemoReports(ctx: ActionCtx): Promise<Record<string, StoredFile[]>> {
  const drawn = await Promise.all(
    withReport.map(async (loan, index): Promise<[string, StoredFile[]]> => {
      // The balance is the payment times the months of its kind, the same product that addDebts
      // stores: a car payment of 385 over 41 months gives 15,785.
      const tradelines = debtsFor(loan.score).map(([kind, monthlyPayment]) => ({
        holderName: kind.holderName,
        monthlyPayment,
        balance: monthlyPayment * monthsOf(kind),
      }));
      // The line number passed here affects phone numbers and personal facts but not names, so a
      // fixed 1 is enough.
      const names = demoBorrowers(loan, 1).map(fullNameOf).join(" & ");
      const facts = { names, provider: "meridianlink", identifier: referenceOf(index), scores: scoresOf(loan) };
      return [loan.key, await storeReturnedFiles(ctx, await reportFiles({ ...facts, tradelines }))];
    }),
  );
  return Object.fromEntries(drawn);
}

/**
 * Without the member "nora" nothing is inserted, because she is the fallback for who ordered a
 * report. Existing requests aren't looked up, so a second run adds the rows again.
 */
export async function addDemoCredit(
  ctx: MutationCtx,
  { orgId, members, now }: Demo,
  drawn: Record<string, StoredFile[]>,
): Promise<void> {
  const nora = members.get("nora");
  if (!nora) return;
  // The index also counts loans that are skipped below, which keeps the report numbers in step
  // with the drawn files.
  for (const [index, entry] of withReport.entries()) {
    const loan = await loanWithKey(ctx, orgId, entry.key);
    const borrowers = loan ? await borrowersOf(ctx, loan._id) : [];
    if (!loan || borrowers.length === 0) continue;
    // Ages run from 6 to 43 days. Position 6 gives 42 % 38 = 4, so 10 days.
    const age = entry.key === OUTDATED ? 131 : 6 + ((index * 7) % 38);
    // The common base of up to three rows per loan. It carries no scores, so each insert adds its
    // own or goes without.
    const request: Omit<Doc<"creditRequests">, "_id" | "_creationTime"> = {
      orgId,
      loanId: loan._id,
      borrowerIds: borrowers.map(({ _id }) => _id),
      borrowerFirstName: borrowers.map(({ fullName }) => fullName).join(" & "),
      borrowerLastName: "",
      creditRequestType: borrowers.length > 1 ? "Joint" : "Individual",
      creditRequestActionType: "Submit",
      creditReportType: "Merge",
      creditReportIdentifier: referenceOf(index),
      creditRequestId: `REQ-${referenceOf(index)}`,
      providerSlug: "meridianlink",
      hasEquifax: true,
      hasExperian: true,
      hasTransUnion: true,
      status: "success",
      outcome: "settled",
      requestedAt: now - age * DAY,
      xmlStorageKey: "",
      pdfStorageKey: "",
      softPull: SOFT_PULLS.has(entry.key),
      orderedBy: loan.assignedLoanOfficerId ?? nora._id,
    };
    // An earlier report on one of the two borrowers.
    if (entry.key === "LAK-030")
      await ctx.db.insert("creditRequests", {
        ...request,
        borrowerIds: request.borrowerIds.slice(0, 1),
        borrowerFirstName: borrowers[0]?.fullName ?? "",
        creditRequestType: "Individual",
        creditReportIdentifier: "CR3980211",
        creditRequestId: "REQ-CR3980211",
        requestedAt: now - (age + 96) * DAY,
        experianScore: entry.score - 14,
        equifaxScore: entry.score - 3,
        transUnionScore: entry.score - 21,
      });
    // Both keys stay empty when nothing was drawn for the loan. Any type other than "pdf" lands in
    // the XML key.
    const keys = { xmlStorageKey: "", pdfStorageKey: "" };
    for (const { title, type, ...file } of drawn[entry.key] ?? [])
      keys[type === "pdf" ? "pdfStorageKey" : "xmlStorageKey"] = await addDocumentFile(
        ctx,
        orgId,
        `${title}.${type}`,
        file,
      );
    // One borrower does better in a newer model than in the classic one.
    const modelScores = { vantageScore4: entry.score + (entry.key === "LAK-018" ? 34 : -4), fico10T: entry.score - 2 };
    // The model scores are part of this object, so ownScoresOf copies them to each borrower too.
    const scores = { ...scoresOf(entry), modelScores };
    // The keys are spread after the request to replace its empty ones.
    await ctx.db.insert("creditRequests", {
      ...request,
      ...keys,
      ...scores,
      ownScores: ownScoresOf(borrowers, scores),
    });
    // Pending for two hours (a twelfth of a day), with no report number, files or scores.
    if (entry.key === UNCERTAIN)
      await ctx.db.insert("creditRequests", {
        ...request,
        creditReportIdentifier: "",
        creditRequestId: "",
        status: "pending",
        outcome: "uncertain",
        requestedAt: now - DAY / 12,
      });
  }
}
