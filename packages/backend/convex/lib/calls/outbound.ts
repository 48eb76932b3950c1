import type { Id } from "../../_generated/dataModel";
import { fail } from "../errors";
import { hasRight } from "../caller";
import type { MemberMutationCtx } from "../functions";
import { refuseLate } from "../placedAt";
import { canCall, numberOf } from "./numberPools";

interface Callee {
  /** "" when the device brings the number. */
  to: string;
  displayName?: string;
  loanId?: Id<"newLoans">;
}

/**
 * The record of a call that the caller's device places next. A call that a broken line has held up isn't placed: the
 * borrower may be asleep and the member gone.
 */
export async function insertOutboundCall(
  ctx: MemberMutationCtx,
  callee: Callee,
  placedAt: number | undefined,
): Promise<Id<"phoneCalls">> {
  refuseLate(placedAt, "Your connection held this call up, so nobody was called. Call again.");
  const own = await numberOf(ctx, ctx.caller.membership._id);
  if (!own || !canCall(own)) {
    const way = hasRight(ctx.caller, "admin")
      ? "Get one in Settings, Phone Numbers."
      : "Ask an administrator to assign one.";
    fail(`You have no phone number for calls yet. ${way}`);
  }
  return ctx.db.insert("phoneCalls", {
    orgId: ctx.caller.organization._id,
    membershipId: ctx.caller.membership._id,
    direction: "outbound",
    from: own.number,
    ...callee,
    externalNumber: callee.to || undefined,
    recordings: [],
  });
}
