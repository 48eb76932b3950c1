import { holdersOf } from "../lib/calls/waitingDials";
import { changeRows } from "./migration";

/** Officers find what waits for them in the dialer by whose loan it is. */
export const nameDialHolders = changeRows("pendingDials", async ({ loanId, state }, ctx) => {
  const loan = loanId && state !== "ended" ? await ctx.db.get(loanId) : null;
  return loan && holdersOf(loan);
});
