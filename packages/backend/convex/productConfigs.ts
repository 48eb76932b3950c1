import { memberQuery } from "./lib/functions";

/** Products are configured as internal products; earlier clients still ask here. */
export const getMine = memberQuery({ anyRole: true, args: {}, handler: async (): Promise<null> => null });
