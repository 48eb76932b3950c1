import { memberQuery } from "./lib/functions";

/** There is nothing to set: prices follow from products and margin rules. No screen asks yet. */
export const getMine = memberQuery({ anyRole: true, args: {}, handler: async (): Promise<null> => null });
