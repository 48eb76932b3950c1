import { approvedModel, connectedModels } from "@velto/ai/models";
import { api } from "@velto/backend/convex/_generated/api";
import { parseLoanConditionText } from "@velto/pricing/margin-rules/condition-text/parse";
import { loanConditionPredictionsSchema } from "@velto/pricing/margin-rules/condition-text/predictions";
import { type ConditionReader, readByModel, readByWords } from "../condition-reader";
import { type Endpoint, type Member, refuse } from "../endpoint";

/** What the parts of a rule mean that its own words leave open. */
export const parseLoanCondition: Endpoint<"parseLoanCondition"> = async ({ text }, member) => {
  const read = await readerFor(member);
  const answer = await read(parseLoanConditionText(text)).catch(() => undefined);
  return (
    loanConditionPredictionsSchema.safeParse(answer).data ?? refuse(502, "The language model gave no usable answer.")
  );
};

async function readerFor(member: Member): Promise<ConditionReader> {
  const { SANDBOX, AGENT_MODELS } = process.env;
  if (SANDBOX === "1" && !AGENT_MODELS) return readByWords;
  const rules = await (await member.backend()).query(api.agentOptions.getMine, {});
  const { model, refusal } = approvedModel(connectedModels(process.env), rules);
  return model ? readByModel(model.connect()) : refuse(503, refusal.message);
}
