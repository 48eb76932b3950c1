import { approvedModel, connectedModels } from "@velto/ai/models";
import { api } from "@velto/backend/convex/_generated/api";
import { askForMapping } from "@velto/leads/mapping-proposal";
import { matchColumns } from "@velto/leads/match-columns";
import { refuse, type Endpoint } from "../endpoint";

const BY_HAND = "Couldn't generate a mapping. Map the columns yourself.";

/** Which columns of a file feed which fields of a lead. In the sandbox names and values tell, without a model. */
export const generateImportMapping: Endpoint<"generateImportMapping"> = async (
  { columnNames, firstFiveRecords },
  member,
) => {
  const { SANDBOX, AGENT_MODELS } = process.env;
  if (SANDBOX === "1" && !AGENT_MODELS) return matchColumns(columnNames, firstFiveRecords);
  const rules = await (await member.backend()).query(api.agentOptions.getMine, {});
  const model = approvedModel(connectedModels(process.env), rules).model ?? refuse(503, BY_HAND);
  return askForMapping(model.connect(), columnNames, firstFiveRecords).catch(() => refuse(502, BY_HAND));
};
