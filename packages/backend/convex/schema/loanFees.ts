import { v } from "convex/values";
import { literals } from "convex-helpers/validators";
import { vCents } from "./shared";

const vCharge = v.object({
  name: v.string(),
  item: v.object({ kind: v.string(), type: v.object({ value: v.string() }) }),
  section: v.string(),
  paidTo: v.object({ value: v.string() }),
  financedAmountCents: v.optional(vCents),
});

/** What one record says about a charge: its actual amount, a quote, a correction, a discount or who pays. */
export const vFeeFact = v.union(
  v.object({ kind: v.literal("actual"), charge: vCharge }),
  v.object({
    kind: v.literal("quote"),
    charge: vCharge,
    expiresAt: v.optional(v.number()),
    inputsKey: v.optional(v.string()),
  }),
  v.object({ kind: v.literal("correction"), replacesFeeId: v.id("loanFees") }),
  v.object({ kind: v.literal("concession") }),
  v.object({
    kind: v.literal("allocation"),
    allocationKey: v.string(),
    sourceFeeId: v.optional(v.id("loanFees")),
    status: literals("paid", "planned"),
    paidBy: v.string(),
    usesGeneralLenderCredit: v.boolean(),
    timing: v.object({ value: v.string() }),
  }),
);
