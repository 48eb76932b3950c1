import { changeRows, type Migration } from "./migration";

/**
 * Rented numbers know where to tell of calls and texts. Named after that place: in a new deployment all are set up anew. The
 * second word changes when there is more to tell.
 */
export const moveNumbers = (): Record<string, Migration> =>
  process.env.TELEPHONY_ADDRESS
    ? {
        [`moveNumbers ended ${process.env.CONVEX_SITE_URL}`]: changeRows("telephonyNumbers", ({ providerId }) =>
          providerId ? { setUpAt: 1 } : null,
        ),
      }
    : {};
