import { memberQuery } from "./lib/functions";
import { connectedLoanSystem } from "./lib/loan/loanSystems";

/** Where the company's members open the loans that were handed over. */
export const getMine = memberQuery({
  right: "staff",
  otherwise: null,
  args: {},
  handler: async (ctx) => {
    const { portalUrl } = (await connectedLoanSystem(ctx, ctx.caller.organization._id, "arive")) ?? {};
    return portalUrl ? { portalUrl } : null;
  },
});
