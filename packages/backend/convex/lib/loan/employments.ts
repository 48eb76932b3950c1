import { withCurrentYears } from "@velto/income/qualifying/income-years";
import { calendarDateAt } from "@velto/utils/calendar-date";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import type { NewRow } from "../rows";
import { incomesOf } from "./incomeCalculations";

type Job = Omit<NewRow<"loanEmployments">, "orgId" | "loanId" | "personId" | "updatedAt">;
type Calculation = Doc<"loanIncomeCalculations">;

/** Adds someone's job together with the income calculation that its page opens with. */
export async function createEmployment(
  ctx: MutationCtx,
  loan: { _id: Id<"newLoans">; orgId: Id<"organizations"> },
  personId: Id<"loanPeople">,
  job: Job,
  quickCheckAmounts: Calculation["quickCheckAmounts"] = {},
): Promise<Id<"loanEmployments">> {
  const owner = { orgId: loan.orgId, loanId: loan._id, personId, updatedAt: Date.now() };
  const employmentId = await ctx.db.insert("loanEmployments", { ...job, ...owner });
  const draft = withCurrentYears(emptyDraft(job), calendarDateAt(owner.updatedAt));
  await ctx.db.insert("loanIncomeCalculations", { ...owner, employmentId, draft, quickCheckAmounts });
  return employmentId;
}

const isCurrent = ({ employmentStatusType }: Doc<"loanEmployments">) => employmentStatusType === "Current";

/** The job that a borrower mostly lives on: the only one, or the one that a member has marked. */
export function mainJobOf(jobs: readonly Doc<"loanEmployments">[]): Doc<"loanEmployments"> | undefined {
  const current = jobs.filter(isCurrent);
  return current.length === 1 ? current[0] : current.find(({ isMainJob }) => isMainJob);
}

/** Absent where it is no question: for an only job, and for one that has ended. */
export const mainJobAnswer = (job: Doc<"loanEmployments">, jobs: readonly Doc<"loanEmployments">[]) =>
  isCurrent(job) && jobs.filter(isCurrent).length > 1 ? mainJobOf(jobs)?._id === job._id : undefined;

export function emptyDraft({
  startDate = "",
  selfEmployedIndicator,
}: Pick<Job, "startDate" | "selfEmployedIndicator">): Calculation["draft"] {
  if (selfEmployedIndicator) {
    return {
      kind: "self_employment",
      taxForm: "schedule_c",
      businessStartDate: startDate,
      ownershipStartDate: startDate,
      taxYears: [],
    };
  }
  return {
    kind: "employment",
    payType: "salary",
    payRate: 0,
    ratePeriod: "monthly",
    payPeriodEndDate: "",
    employerStartDate: startDate,
    ytd: { overtime: 0, bonus: 0, commission: 0, tips: 0, gross: 0 },
    priorYears: [],
  };
}

/** With what it paid and the calculation behind that. */
export async function removeEmployment(ctx: MutationCtx, employment: Doc<"loanEmployments">): Promise<void> {
  const calculations = await ctx.db
    .query("loanIncomeCalculations")
    .withIndex("by_employmentId", (q) => q.eq("employmentId", employment._id))
    .collect();
  for (const row of [...(await incomesOf(ctx, employment)), ...calculations, employment]) await ctx.db.delete(row._id);
}
