import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { takeOverAppointments } from "../calendar";
import { handOverReviews } from "../documents/loanDocument";
import { handOverTasks } from "../tasks";

/** After a loan got another officer: what the former one had still to do for it. */
export async function handOverWork(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  officerId: Id<"organizationMemberships">,
): Promise<void> {
  await handOverTasks(ctx, loan, officerId);
  await handOverReviews(ctx, loan, officerId);
  await takeOverAppointments(ctx, loan._id);
}
