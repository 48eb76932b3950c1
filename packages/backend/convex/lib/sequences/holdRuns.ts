import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { type Run, runningRunsOf } from "../loan/sequenceRuns";

export const holdRun = (ctx: MutationCtx, { _id, pausedAt = Date.now() }: Run, resumable: boolean) =>
  ctx.db.patch(_id, { paused: true, resumable, pausedAt });

type Loan = Pick<Doc<"newLoans">, "_id" | "state">;

/** A paused loan holds its sequences. Once it is active again, somebody decides whether they go on. */
export async function holdRunsOf(ctx: MutationCtx, loan: Loan, before: Pick<Loan, "state">): Promise<void> {
  if (loan.state === before.state || (loan.state !== "paused" && before.state !== "paused")) return;
  const isActive = loan.state !== "paused";
  for (const run of await runningRunsOf(ctx, loan._id)) if (run.paused || !isActive) await holdRun(ctx, run, isActive);
}
