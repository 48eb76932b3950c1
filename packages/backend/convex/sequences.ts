import { memberQuery } from "./lib/functions";
import { activeLeadSequences } from "./lib/sequences/leadSequences";

/** What writes to new leads by itself, by name. */
export const listActiveLeadCreatedForImport = memberQuery({
  right: "staff",
  otherwise: [],
  args: {},
  handler: async (ctx) =>
    (await activeLeadSequences(ctx, ctx.caller.organization._id)).map(({ _id, name }) => ({ _id, name })),
});
