import type { Doc } from "../../_generated/dataModel";
import type { MemberQueryCtx } from "../functions";
import { ownRow } from "../rows";
import { loanById } from "./loanAccess";

/** A scenario by its id, with its loan, when the caller may open that. */
export async function scenarioById<Ctx extends MemberQueryCtx>(
  ctx: Ctx,
  id: string,
): Promise<{ scenario: Doc<"loanScenarios">; loan: Doc<"newLoans"> }> {
  const scenario = await ownRow(ctx, "loanScenarios", id);
  return { scenario, loan: await loanById(ctx, scenario.loanId) };
}

export const activeScenarioOf = async (ctx: MemberQueryCtx, loan: Doc<"newLoans">) =>
  loan.activeScenarioId ? ctx.db.get(loan.activeScenarioId) : null;
