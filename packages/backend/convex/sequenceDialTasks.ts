import { memberQuery } from "./lib/functions";

/** Dials of sequences are handed out by the dialer; this list stays for earlier clients that ask for it. */
export const getMine = memberQuery({ anyRole: true, args: {}, handler: async (): Promise<never[]> => [] });
