import { storedDollars } from "../lib/loan/dollars";
import { enteredValues } from "./mergePropertyValues";
import { changeRows } from "./migration";

/** Appraisals were once put over values that members had entered, which only the loan's log still knows. */
export const restorePropertyValues = changeRows("loanProperties", async (property, ctx) => {
  const entered = (await enteredValues(ctx, property)).at(-1);
  // Since then the log tells amounts in words: whoever entered one saw the appraisal.
  if (typeof entered !== "number") return null;
  const estimatedValue = storedDollars(entered);
  return estimatedValue === property.estimatedValue ? null : { estimatedValue };
});
