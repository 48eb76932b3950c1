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

const yearOf = ({ year }: { year: number }) => year;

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
    if ("quickCheckAmounts" in edit) checkNumbers(edit.quickCheckAmounts, 0);
    if ("draft" in edit) checkDraft(edit.draft);
    const { calculation } = await calculationOf(ctx, loan, employment);
    const merged = mergeChange(calculation, edit, seen, {
      of: recordName(loan, employment.employerName),
      parts: ["draft", "draft.ytd", "draft.priorYears.breakdown", "quickCheckAmounts"],
      entries: { "draft.priorYears": yearOf, "draft.taxYears": yearOf },
    });
    await ctx.db.patch(calculation._id, { ...merged, updatedAt: Date.now() });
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

/** Amounts that anybody earns in a year, with room. */
const GREATEST = 1e11;

function checkNumbers(value: unknown, least: number): void {
  if (typeof value === "number" && !(value >= least && value <= GREATEST)) fail("Enter an amount of zero or more.");
  if (typeof value === "object" && value !== null) for (const part of Object.values(value)) checkNumbers(part, least);
}

function checkDraft(draft: Infer<typeof vIncomeDraft>): void {
  // Businesses have losses too.
  checkNumbers(draft, draft.kind === "self_employment" ? -GREATEST : 0);
}
