import type { Doc } from "../_generated/dataModel";
import { renewLeadKeys } from "../lib/leads/leadKeys";
import { changeRows } from "./migration";

/** Leads are compared with the loans that were there before, too. */
export const fillLeadKeys = changeRows("newLoans", async (loan, ctx) => {
  await renewLeadKeys(ctx, loan._id!, loan as Doc<"newLoans">);
  return null;
});
