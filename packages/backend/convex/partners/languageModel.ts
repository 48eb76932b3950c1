import type { LanguageModel } from "@velto/ai/model";
import { approvedModel, connectedModels, type ModelRules } from "@velto/ai/models";
import { fail } from "../lib/errors";

/** A model that hasn't answered within this time was cut off. */
export const LONGEST_THINKING = 3 * 60_000;

/** The model that an organisation approved, for actions. `rules` come from `agentOptionsOf`. */
export function languageModel(rules: ModelRules | null): LanguageModel {
  const choice = approvedModel(connectedModels(process.env), rules);
  return choice.refusal ? fail(choice.refusal.message) : choice.model.connect();
}
