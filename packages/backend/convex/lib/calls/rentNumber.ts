import { internal } from "../../_generated/api";
import type { Id } from "../../_generated/dataModel";
import type { ActionCtx } from "../../_generated/server";
import { phoneNumbersPartner } from "../../partners/phoneNumbers";
import type { Assignment } from "./numberPools";

interface WantedNumber {
  orgId: Id<"organizations">;
  phoneNumber: string;
  assignment: Assignment;
}

/**
 * Rents a number and sets it up. Null when another customer was faster. May be repeated: a number that the organisation
 * has is never rented again, only its set-up goes on.
 */
export async function rentNumber(ctx: ActionCtx, wanted: WantedNumber): Promise<Id<"telephonyNumbers"> | null> {
  const known: { numberId: Id<"telephonyNumbers"> | null } = await ctx.runMutation(
    internal.numberSetUp.beginPurchase,
    wanted,
  );
  let { numberId } = known;
  if (!numberId) {
    const rented = await phoneNumbersPartner().rent(wanted.phoneNumber, wanted.orgId);
    const ended = { ...wanted, providerId: rented?.providerId };
    numberId = await ctx.runMutation(internal.numberSetUp.endPurchase, ended);
  }
  if (numberId) await ctx.runAction(internal.numberSetUp.setUp, { numberId });
  return numberId;
}
