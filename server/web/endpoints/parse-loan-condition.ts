import { parseLoanConditionText } from "@velto/pricing/margin-rules/condition-text/parse";
import { loanConditionPredictionsSchema } from "@velto/pricing/margin-rules/condition-text/predictions";
import { conditionReader } from "../condition-reader";
import { refuse, type Endpoint } from "../endpoint";

/** What the parts of a rule mean that its own words leave open. */
export const parseLoanCondition: Endpoint<"parseLoanCondition"> = async ({ text }) => {
  const reader = conditionReader() ?? refuse(503, "No language model is connected.");
  const answer = loanConditionPredictionsSchema.safeParse(await reader(parseLoanConditionText(text)));
  return answer.data ?? refuse(502, "The language model gave no usable answer.");
};
