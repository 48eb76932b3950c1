import { withCurrentYears } from "@velto/income/qualifying/income-years";
import { calendarDateAt } from "@velto/utils/calendar-date";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import type { NewRow } from "../rows";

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

function emptyDraft({ startDate = "", selfEmployedIndicator }: Job): Calculation["draft"] {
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
