import { roundToCent } from "@velto/utils/money";
import { literals } from "convex-helpers/validators";
import { type Infer, v } from "convex/values";
import { fail } from "./lib/errors";
import { memberMutation, memberQuery } from "./lib/functions";
import { byCaller, recordActivity } from "./lib/loan/activity";
import { calculationOf, renewIncomes } from "./lib/loan/incomeCalculations";
import { loanById, loanByKey } from "./lib/loan/loanAccess";
import { personOn } from "./lib/loan/personOn";
import { recordName } from "./lib/loan/recordName";
import { mergeChange, vSeen } from "./lib/mergeChange";
import { type FieldsOf, findOwnRow, ownRow } from "./lib/rows";
import { incomeTables } from "./schema/income";
import type { vIncomeDraft } from "./schema/incomeDrafts";

export const getForEmployment = memberQuery({
  right: "staff",
  args: { loanKey: v.string(), personId: v.string(), employmentId: v.string() },
  handler: async (ctx, { loanKey, personId, employmentId }) => {
    const loan = await loanByKey(ctx, loanKey);
    const person = await personOn(ctx, loan, personId);
    const employment = await findOwnRow(ctx, "loanEmployments", employmentId);
    if (employment?.personId !== person._id) fail("This employment no longer exists.");
    return calculationOf(ctx, loan, employment);
  },
});

const vEdit = v.union(
  v.object({ editorMode: literals("quick_check", "calculator") } satisfies FieldsOf<"loanIncomeCalculations">),
  incomeTables.loanIncomeCalculations.validator.pick("draft"),
  incomeTables.loanIncomeCalculations.validator.pick("quickCheckAmounts"),
);

type Edit = { draft?: Infer<typeof vIncomeDraft> };
type EmploymentDraft = Extract<Edit["draft"], { kind: "employment" }>;
type Pay = Partial<Record<"base" | "overtime" | "bonus" | "commission" | "tips", number>>;

const sumOf = ({ base = 0, overtime = 0, bonus = 0, commission = 0, tips = 0 }: Pay) =>
  base + overtime + bonus + commission + tips;

/**
 * The gross holds all kinds of pay, and two members may enter two kinds at once. So each kind is merged separately, and
 * so is the rest of the gross, which for the present year is the base pay.
 */
function withRest<Row extends object>(row: Row): Row {
  const { draft }: Edit = row;
  if (draft?.kind !== "employment") return row;
  const { ytd, priorYears } = draft;
  const { gross, ...pay } = ytd;
  const rest = { ...pay, base: roundToCent(gross - sumOf(pay)) };
  const years = priorYears.map((year) => ({ ...year, gross: roundToCent(year.gross - sumOf(year.breakdown ?? {})) }));
  return { ...row, draft: { ...draft, ytd: rest, priorYears: years } };
}

function withGross<Row extends object>(row: Row): Row {
  const { draft }: Edit = row;
  if (draft?.kind !== "employment") return row;
  const { base, ...pay }: Pay = draft.ytd;
  const years = draft.priorYears.map((year) => ({
    ...year,
    gross: roundToCent(year.gross + sumOf(year.breakdown ?? {})),
  }));
  const ytd = { ...pay, gross: roundToCent(sumOf({ ...pay, base })) } as EmploymentDraft["ytd"];
  return { ...row, draft: { ...draft, ytd, priorYears: years } };
}

const yearOf = ({ year }: { year: number }) => year;

/** The first day of the job, or of the borrower's share in the business. */
const startOf = (draft: Infer<typeof vIncomeDraft>) =>
  draft.kind === "employment" ? draft.employerStartDate : draft.ownershipStartDate;

/** Sent with each keystroke in a calculator. */
export const update = memberMutation({
  right: "staff",
  args: {
    employmentId: v.id("loanEmployments"),
    update: vEdit,
    seen: v.optional(vSeen),
  },
  handler: async (ctx, { employmentId, update: edit, seen }) => {
    const employment = await ownRow(ctx, "loanEmployments", employmentId);
    const loan = await loanById(ctx, employment.loanId);
    if ("quickCheckAmounts" in edit) {
      const { SelfEmploymentIncome: business, ...pay } = edit.quickCheckAmounts;
      checkNumbers(pay, 0);
      checkNumbers(business, LARGEST_LOSS);
    }
    if ("draft" in edit) checkDraft(edit.draft);
    const { calculation } = await calculationOf(ctx, loan, employment);
    const merged = mergeChange(withRest(calculation), withRest(edit), seen, {
      asStored: withRest,
      of: recordName(loan, employment.employerName),
      parts: ["draft", "draft.ytd", "draft.priorYears.breakdown", "quickCheckAmounts"],
      entries: { "draft.priorYears": yearOf, "draft.taxYears": yearOf },
    });
    const updatedAt = Date.now();
    const change = withGross(merged);
    await ctx.db.patch(calculation._id, { ...change, updatedAt });
    const { draft } = "draft" in change ? change : calculation;
    // Corrects the start date on the job's record too: no other page changes it there, and prices need the history of a
    // business.
    if (startOf(draft) !== startOf(calculation.draft))
      await ctx.db.patch(employment._id, { startDate: startOf(draft) || undefined, updatedAt });
    await renewIncomes(ctx, loan, employment);
    await recordActivity(ctx, {
      loan,
      actor: byCaller(ctx),
      actionText: `worked out the income from ${employment.employerName || "an employment"}`,
      event: { kind: "incomeCalculated" },
      mergeKey: `income of ${employmentId}`,
    });
  },
});

/** More than a borrower earns in a year. */
const GREATEST = 1e11;
/** Businesses have losses too. */
const LARGEST_LOSS = -GREATEST;

function checkNumbers(value: unknown, least: number): void {
  if (typeof value === "number" && !(value >= least && value <= GREATEST)) fail("Enter an amount of zero or more.");
  if (typeof value === "object" && value !== null) for (const part of Object.values(value)) checkNumbers(part, least);
}

const checkDraft = (draft: Infer<typeof vIncomeDraft>): void =>
  checkNumbers(draft, draft.kind === "self_employment" ? LARGEST_LOSS : 0);
