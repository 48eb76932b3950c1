/*
 * Prepares underwriting findings for the demo loans, from one query per loan through an action to
 * a mutation. The query builds a loan's submissions, the action has each one answered and stores
 * the files that come back, and the mutation writes the answers as rows. The steps are split
 * because in Convex a file can be stored from an action but not from a mutation, while only
 * queries and mutations reach the database directly. Two loans get extra rows: one a history of
 * earlier runs, the other a run that is still open.
 */
import { LOAN_STAGES } from "@velto/loan/loan-lifecycle";
import { internal } from "../_generated/api";
import type { Doc, Id } from "../_generated/dataModel";
import type { ActionCtx, MutationCtx, QueryCtx } from "../_generated/server";
import { addDocumentFile } from "../documentProcessing";
import { openLoanFile } from "../lib/loan/loanFile";
import { type StoredFile, storeReturnedFiles } from "../lib/underwriting/returnedFiles";
import { PROVIDERS, type UnderwritingProvider } from "../lib/underwriting/runOptions";
import { type Submission, submissionOf } from "../lib/underwriting/submission";
import { playedAnswer, type UnderwritingAnswer } from "../partners/underwriting";
import { DAY } from "./facts";
import { DEMO_LOANS } from "./loanTable";
import { loanWithKey } from "./loans";
import type { Demo } from "./people";

const FULL = "LAK-030";
const UNRESOLVED = "RIV-005";

/**
 * The stages are compared by their position in LOAN_STAGES, so their order there decides which
 * loans count. The position of a loan in this list is also the index that demoSubmissions takes,
 * so both sides have to work from the same list.
 */
const underwritten = DEMO_LOANS.filter(({ stage }) => LOAN_STAGES.indexOf(stage) >= LOAN_STAGES.indexOf("processing"));

interface DemoSubmission {
  orgId: Id<"organizations">;
  key: string;
  provider: UnderwritingProvider;
  submission: Submission;
  qualification: NonNullable<Doc<"ausFindings">["qualification"]>;
}

/** Every loan was submitted to the first agency, every second one to the other as well. */
export async function demoSubmissions(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  index: number,
): Promise<DemoSubmission[]> {
  // The index has to lie within the underwritten list; beyond its end there is nothing to take a
  // key from and this throws.
  const { key } = underwritten[index]!;
  const loan = await loanWithKey(ctx, orgId, key);
  if (!loan?.activeScenarioId) return [];
  const found: DemoSubmission[] = [];
  // Loans at positions 0, 2, 4 go through the whole provider list backwards, those at 1, 3, 5 only
  // through its first entry. The rows are later inserted in this same order, so for an even
  // position the first provider's finding is written last.
  for (const provider of index % 2 === 0 ? PROVIDERS.toReversed() : PROVIDERS.slice(0, 1)) {
    const row = { orgId, loanId: loan._id, scenarioId: loan.activeScenarioId, provider };
    // A submission that can't be built leaves out this provider only; the loan's other one is
    // still tried.
    const submitted = await submissionOf(ctx, row).catch(() => null);
    if (submitted) {
      const { submission, qualification } = submitted;
      found.push({ orgId, key, provider, submission, qualification });
    }
  }
  return found;
}

interface DrawnFinding extends Pick<DemoSubmission, "key" | "provider" | "qualification"> {
  /**
   * Holds references to stored files in place of the files themselves, as the mutation that takes
   * these answers can't store file contents.
   */
  answer: Omit<UnderwritingAnswer, "files"> & { files: StoredFile[] };
}

export async function drawDemoFindings(
  ctx: ActionCtx,
  _now: number,
  organizationAuthId: string,
): Promise<DrawnFinding[]> {
  // In batches: all loans at once would be half of what one query may read.
  const submissions: DemoSubmission[][] = await Promise.all(
    underwritten.map((_, index) => ctx.runQuery(internal.demo.submissions, { organizationAuthId, index })),
  );
  const findings = await Promise.all(
    submissions.flat().map(async ({ orgId, submission: { file, ...order }, ...rest }) => {
      // The loan file is taken out of the submission and opened with the organization's id; the
      // rest of the order is passed on as it is. Neither the id nor the submission is part of the
      // result, which keeps only key, provider, qualification and answer.
      const answer = await playedAnswer({ ...order, loanFile: openLoanFile(file, orgId) });
      return { ...rest, answer: { ...answer, files: await storeReturnedFiles(ctx, answer.files) } };
    }),
  );
  // A loan whose credit nobody has pulled was never submitted.
  return findings.filter(({ answer }) => answer.decision);
}

export async function addDemoFindings(ctx: MutationCtx, { orgId, members, now }: Demo, drawn: DrawnFinding[]) {
  const nora = members.get("nora");
  if (!nora) return;
  // Distinct keys in the order they were drawn. A loan's position here sets its date below, so
  // both providers' findings of one loan get the same time.
  const keys = [...new Set(drawn.map(({ key }) => key))];
  for (const { key, provider, answer, qualification } of drawn) {
    const loan = await loanWithKey(ctx, orgId, key);
    if (!loan?.activeScenarioId) continue;
    // The reserves are taken out of the answer because the row keeps them within its
    // qualification, next to the values that were submitted.
    const { files, requiredReserves, ...result } = answer;
    const returnedDocuments: Doc<"ausFindings">["returnedDocuments"] = [];
    for (const { title, type, kind, ...file } of files) {
      const storageKey = await addDocumentFile(ctx, orgId, title, file);
      returnedDocuments.push({ storageKey, title, type, kind, size: file.size });
    }
    // Spreads the loans over 2 to 18 days back. Positions 0, 1, 2, 3 and 4 give 2, 7, 12, 17 and 5
    // days, since 4 * 5 = 20 leaves 3 after the division by 17. No day repeats within 17 loans,
    // because 5 and 17 share no factor.
    const at = now - (2 + ((keys.indexOf(key) * 5) % 17)) * DAY;
    const row: Omit<Doc<"ausFindings">, "_id" | "_creationTime"> = {
      orgId,
      loanId: loan._id,
      scenarioId: loan.activeScenarioId,
      provider,
      status: "success",
      outcome: "settled",
      requestedAt: at,
      updatedAt: at,
      decisionMadeAt: at + 40_000,
      orderedByMembershipId: loan.assignedLoanOfficerId ?? nora._id,
      submissionCount: 1,
      ...result,
      returnedDocuments,
      qualification: { ...qualification, totalRequiredReserves: requiredReserves },
    };
    // The history goes in before the current finding, so the order of creation agrees with the
    // dates. The row below then counts two submissions, while the earlier decision in the history
    // counts one.
    if (key === FULL && provider === "fannie-mae") await addHistory(ctx, row);
    await ctx.db.insert("ausFindings", key === FULL ? { ...row, submissionCount: 2 } : row);
    // Adds a second, open run three hours old beside the settled one, so this loan has a result
    // and a pending submission for the same provider.
    if (key === UNRESOLVED && provider === "fannie-mae")
      await ctx.db.insert("ausFindings", {
        ...openRun(row),
        requestedAt: now - DAY / 8,
        updatedAt: now - DAY / 8,
      });
  }
}

type Row = Omit<Doc<"ausFindings">, "_id" | "_creationTime">;

/**
 * Copies only what ties a run to its loan, provider and orderer, and none of the answer. Callers
 * spread it first and then override status, outcome or messages, so it has to come before those
 * fields.
 */
const openRun = ({ orgId, loanId, scenarioId, provider, orderedByMembershipId }: Row) => ({
  orgId,
  loanId,
  scenarioId,
  provider,
  orderedByMembershipId,
  status: "pending" as const,
  outcome: "uncertain" as const,
  messages: [],
  returnedDocuments: [],
});

/** The findings of a loan that took several submissions. */
async function addHistory(ctx: MutationCtx, row: Row): Promise<void> {
  // Counts back from the finding's own request, not from today. For a finding requested 7 days
  // ago, the three runs below lie 28, 19 and 15 days back.
  const earlier = (days: number) => {
    const at = (row.requestedAt ?? 0) - days * DAY;
    return { requestedAt: at, updatedAt: at };
  };
  const pdf = row.returnedDocuments.find(({ type }) => type === "pdf")?.storageKey;
  // An imported report: settled, but without a decision, and its log messages say why. The
  // undefined requestedAt has to follow the spread of earlier(21), which would otherwise set a
  // request time.
  await ctx.db.insert("ausFindings", {
    ...openRun(row),
    ...earlier(21),
    requestedAt: undefined,
    status: "success",
    outcome: "settled",
    sourceEvidence: {
      occurredAt: earlier(21).updatedAt,
      pdfStorageKey: pdf,
      logMessages: [
        {
          severity: "info",
          source: "ReportImport",
          code: "IMPORTED",
          message: "The report was taken over from the former loan system.",
          raw: "No action is needed.",
        },
        {
          severity: "error",
          source: "ReportImport",
          message: "The report's qualification values couldn't be read.",
          raw: "Open the original report for its results.",
        },
      ],
    },
  });
  // A run that ended in an error: it is settled too, but carries a message that asks for action
  // and no decision.
  await ctx.db.insert("ausFindings", {
    ...openRun(row),
    ...earlier(12),
    status: "error",
    outcome: "settled",
    messages: [
      {
        level: "error",
        category: "Submission",
        code: "E-1001",
        message: "The submission can't be underwritten. Review the loan's terms and submit it again.",
        requiresAction: true,
      },
    ],
  });
  // Starts from the whole current row, so the values not named here equal those of the latest
  // finding. The decision, the ratio and the messages are replaced together, and each copied
  // message gets a new text so that none of them speaks of the later decision.
  await ctx.db.insert("ausFindings", {
    ...row,
    ...earlier(8),
    decisionMadeAt: earlier(8).updatedAt + 38_000,
    decision: "Refer/Eligible",
    submissionCount: 1,
    collateralRelief: "Not Eligible",
    qualification: { ...row.qualification, totalDebtExpenseRatio: 51.2 },
    messages: [
      {
        level: "error",
        category: "DebtToIncome",
        code: "0198",
        message: "The total debt-to-income ratio is above the most that is accepted.",
        actionDescription: "Lower the monthly debts or document more income.",
        requiresAction: true,
      },
      ...row.messages.map((message) => ({
        ...message,
        message: "The recommendation for this submission is Refer/Eligible.",
      })),
    ],
  });
}
