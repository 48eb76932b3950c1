import { changeRows, type Migration } from "./migration";

/**
 * Rented numbers store the address to which the telephone company reports calls and texts. The migration is named after
 * that address, so that a new deployment sets all numbers up again. Change the name's second word when the set-up
 * itself changes.
 */
export const moveNumbers = (): Record<string, Migration> =>
  process.env.TELEPHONY_ADDRESS
    ? {
        [`moveNumbers ended ${process.env.CONVEX_SITE_URL}`]: changeRows("telephonyNumbers", ({ providerId }) =>
          providerId ? { setUpAt: 1 } : null,
        ),
      }
    : {};
