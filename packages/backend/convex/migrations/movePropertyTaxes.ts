import type { Doc } from "../_generated/dataModel";
import { saveResearch } from "../lib/loan/propertyTaxes";
import { changeRows } from "./migration";

/** Look-ups of property taxes stood on the loan itself. */
export const movePropertyTaxes = changeRows("newLoans", async ({ _id, propertyTaxAutomation }, ctx) => {
  if (!propertyTaxAutomation) return null;
  await saveResearch(ctx, _id!, propertyTaxAutomation as Omit<Doc<"propertyTaxResearches">, "loanId">);
  return { propertyTaxAutomation: undefined };
});
