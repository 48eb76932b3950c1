import type { LanguageModel } from "@velto/ai/model";
import { approvedModel, connectedModels, type ModelRules, NO_MODEL } from "@velto/ai/models";
import { fail } from "../lib/errors";

/** The model that an organisation approved, for actions. `rules` come from `agentOptionsOf`. */
export function languageModel(rules: ModelRules | null): LanguageModel {
  const model = approvedModel(connectedModels(process.env), rules) ?? fail(NO_MODEL);
  return model.connect();
}
