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
  const draft = emptyDraft(job, new Date(owner.updatedAt).getUTCFullYear());
  await ctx.db.insert("loanIncomeCalculations", { ...owner, employmentId, draft, quickCheckAmounts });
  return employmentId;
}

const NO_VARIABLE_PAY = { overtime: 0, bonus: 0, commission: 0, tips: 0 };

function emptyDraft({ startDate = "", endDate, selfEmployedIndicator }: Job, thisYear: number): Calculation["draft"] {
  const lastTwoYears = [thisYear - 1, thisYear - 2];
  if (selfEmployedIndicator) {
    return {
      kind: "self_employment",
      taxForm: "schedule_c",
      businessStartDate: startDate,
      ownershipStartDate: startDate,
      taxYears: lastTwoYears.map((year) => ({
        year,
        months: 0,
        ownershipPercent: 0,
        netProfitOrOrdinaryIncome: 0,
        depreciation: 0,
        depletion: 0,
        amortization: 0,
        casualtyLoss: 0,
        nonRecurringIncome: 0,
        nonRecurringLoss: 0,
        homeOffice: 0,
        guaranteedPayments: 0,
        officerCompensation: 0,
        distributions: 0,
        mealsAndTravel: 0,
        shortTermDebt: 0,
      })),
    };
  }
  // A year without the job would halve the averages.
  const worked = (year: number) =>
    (!startDate || Number(startDate.slice(0, 4)) <= year) && (!endDate || Number(endDate.slice(0, 4)) >= year);
  return {
    kind: "employment",
    payType: "salary",
    payRate: 0,
    ratePeriod: "monthly",
    payPeriodEndDate: "",
    employerStartDate: startDate,
    ytd: { ...NO_VARIABLE_PAY, gross: 0 },
    priorYears: lastTwoYears.filter(worked).map((year) => ({ year, evidenceType: "w2", gross: 0 })),
  };
}
