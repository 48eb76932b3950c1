import { approvedModel, connectedModels } from "@velto/ai/models";
import { api } from "@velto/backend/convex/_generated/api";
import { askForMapping } from "@velto/leads/mapping-proposal";
import { matchColumns } from "@velto/leads/match-columns";
import type { Endpoint } from "../endpoint";

/** Which columns of a file feed which fields of a lead. Where no model can say it, names and values tell. */
export const generateImportMapping: Endpoint<"generateImportMapping"> = async (
  { columnNames, firstFiveRecords },
  member,
) => {
  const matched = () => matchColumns(columnNames, firstFiveRecords);
  const { SANDBOX, AGENT_MODELS } = process.env;
  if (SANDBOX === "1" && !AGENT_MODELS) return matched();
  const rules = await (await member.backend()).query(api.agentOptions.getMine, {});
  const { model } = approvedModel(connectedModels(process.env), rules);
  return model ? askForMapping(model.connect(), columnNames, firstFiveRecords).catch(matched) : matched();
};
