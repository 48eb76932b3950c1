import { calculationAmounts, type IncomeCalculationContext, writeAmounts } from "@velto/income/calculation-amounts";
import { scenarioLoanType } from "@velto/pricing/loan-type";
import { typedAssertions } from "@velto/pricing/utils/catalog";
import { calendarDateAt } from "@velto/utils/calendar-date";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { fail } from "../errors";
import { rowsOfLoan } from "../rows";

type Employment = Doc<"loanEmployments">;

export const incomesOf = (ctx: QueryCtx, { _id }: Employment) =>
  ctx.db
    .query("loanIncomes")
    .withIndex("by_source_employmentId", (q) => q.eq("source.employmentId", _id))
    .collect();

/** Whose rules the income must meet: the chosen product's, and for conventional loans those of the latest findings. */
async function incomeProgram(ctx: QueryCtx, loan: Doc<"newLoans">): Promise<IncomeCalculationContext["program"]> {
  const scenario = loan.activeScenarioId && (await ctx.db.get(loan.activeScenarioId));
  if (!scenario) return null;
  const product = scenario.internalProductId && (await ctx.db.get(scenario.internalProductId));
  const { provider } = scenarioLoanType(scenario, product ? typedAssertions(product) : undefined);
  if (provider === "fha" || provider === "va") return provider;
  return (provider === "conventional" && scenario.qualification?.activeGse) || null;
}

const storedCalculation = (ctx: QueryCtx, { _id }: Employment) =>
  ctx.db
    .query("loanIncomeCalculations")
    .withIndex("by_employmentId", (q) => q.eq("employmentId", _id))
    .first();

/** What a job's income is worked out from. */
export async function calculationOf(ctx: QueryCtx, loan: Doc<"newLoans">, employment: Employment) {
  return {
    calculation: (await storedCalculation(ctx, employment)) ?? fail("This employment has no income calculation."),
    program: await incomeProgram(ctx, loan),
    applicationDate: loan.applicationDate,
  };
}

/** By the newest return that tells it. */
function ownershipIn(draft: Doc<"loanIncomeCalculations">["draft"]): Doc<"loanEmployments">["ownershipInterestType"] {
  if (draft.kind !== "self_employment") return undefined;
  const years = draft.taxYears.toSorted((a, b) => b.year - a.year);
  const told = years.find((year) => year.ownershipPercent > 0);
  return told && (told.ownershipPercent < 25 ? "LessThan25Percent" : "GreaterThanOrEqualTo25Percent");
}

/** Brings a job's income rows in line with its calculation, and leaves them while that can't tell. */
export async function renewIncomes(ctx: MutationCtx, loan: Doc<"newLoans">, employment: Employment): Promise<void> {
  const updatedAt = Date.now();
  const worksheet = await calculationOf(ctx, loan, employment);
  const ownershipInterestType = ownershipIn(worksheet.calculation.draft);
  if (ownershipInterestType) await ctx.db.patch(employment._id, { ownershipInterestType });
  const amounts = calculationAmounts(worksheet, calendarDateAt(updatedAt));
  if (!amounts) return;
  const { changed, added } = writeAmounts(await incomesOf(ctx, employment), amounts);
  for (const [row, monthlyAmountCents] of changed)
    if (row.monthlyAmountCents !== monthlyAmountCents) await ctx.db.patch(row._id, { monthlyAmountCents, updatedAt });
  const { orgId, loanId, personId, _id: employmentId } = employment;
  for (const { type, monthlyAmountCents } of added)
    await ctx.db.insert("loanIncomes", {
      orgId,
      loanId,
      personId,
      monthlyAmountCents,
      updatedAt,
      incomeType: { value: type },
      source: { kind: "employment", employmentId },
    });
}

/** Around a write that may bring the loan another program: its rules count the same pay otherwise. */
export async function renewIncomesAfter(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  write: () => Promise<unknown>,
): Promise<void> {
  const before = await incomeProgram(ctx, loan);
  await write();
  const current = (await ctx.db.get(loan._id)) ?? loan;
  if ((await incomeProgram(ctx, current)) === before) return;
  const employments = await rowsOfLoan(ctx, "loanEmployments", loan._id);
  for (const employment of employments) {
    const calculation = await storedCalculation(ctx, employment);
    if (calculation?.editorMode === "calculator") await renewIncomes(ctx, current, employment);
  }
}
