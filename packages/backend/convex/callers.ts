import { type Caller, findCaller } from "./lib/caller";
import { internalQuery, memberMutation } from "./lib/functions";

/** Actions have no database of their own: they ask this query who calls them. */
export const find = internalQuery({ args: {}, handler: (ctx): Promise<Caller> => findCaller(ctx) });

/** The time at which an order is placed. A mutation, since a query's answer could be cached. */
export const now = memberMutation({ anyRole: true, args: {}, handler: async () => Date.now() });
