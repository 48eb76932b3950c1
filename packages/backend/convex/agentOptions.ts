import { memberQuery } from "./lib/functions";
import { agentOptionsOf } from "./lib/organization/agentOptions";

export const getMine = memberQuery({
  right: "staff",
  otherwise: null,
  args: {},
  handler: (ctx) => agentOptionsOf(ctx, ctx.caller.organization._id),
});
