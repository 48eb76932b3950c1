import { memberQuery } from "./lib/functions";
import { activeLeadSequences } from "./lib/sequences/leadSequences";

/** The sequences that write to new leads by themselves, by name. */
export const listActiveLeadCreatedForImport = memberQuery({
  right: "staff",
  otherwise: [],
  args: {},
  handler: async (ctx) =>
    (await activeLeadSequences(ctx, ctx.caller.organization._id)).map(({ _id, name }) => ({ _id, name })),
});
