import { memberQuery } from "./lib/functions";

/** Prices follow from products and margin rules; earlier clients still ask here. */
export const getMine = memberQuery({ anyRole: true, args: {}, handler: async (): Promise<null> => null });
