import { type Caller, findCaller } from "./lib/caller";
import { internalQuery, memberMutation } from "./lib/functions";

/** Actions have no database of their own: they ask here who calls them. */
export const find = internalQuery({ args: {}, handler: (ctx): Promise<Caller> => findCaller(ctx) });

/** The time of an order that is about to be placed. A query's answer could be an earlier one. */
export const now = memberMutation({ anyRole: true, args: {}, handler: async () => Date.now() });
