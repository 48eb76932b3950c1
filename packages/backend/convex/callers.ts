import { type Caller, findCaller } from "./lib/caller";
import { internalQuery } from "./lib/functions";

/** Actions have no database of their own: they ask here who calls them. */
export const find = internalQuery({ args: {}, handler: (ctx): Promise<Caller> => findCaller(ctx) });
