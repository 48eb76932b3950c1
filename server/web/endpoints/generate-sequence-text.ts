import { ServerRefusal } from "@velto/ai/model";
import { approvedModel, connectedModels } from "@velto/ai/models";
import { api } from "@velto/backend/convex/_generated/api";
import type { SequenceTextResult } from "@velto/sequences/sequence-text";
import { HeldBack } from "@velto/sequences/unread-text";
import { writePassage } from "@velto/sequences/write-passage";
import { type Endpoint, refuse } from "../endpoint";

/** A passage of a sequence's message, for the sample loan of its preview. */
export const generateSequenceText: Endpoint<"generateSequenceText"> = async ({ orgId, ...input }, member) => {
  const backend = await member.backend();
  const organization = await backend.query(api.organizations.getMine, {});
  if (organization._id !== orgId) refuse(403, "You work in another organization now. Open the sequence again.");
  const rules = await backend.query(api.agentOptions.getMine, {});
  const choice = approvedModel(connectedModels(process.env), rules);
  if (choice.refusal) refuse(403, choice.refusal.message);
  const write = async (): Promise<SequenceTextResult> => ({ text: await writePassage(choice.model.connect(), input) });
  return write().catch((error: unknown): SequenceTextResult => {
    // The member who sees the preview reads the text.
    if (error instanceof HeldBack) return { text: error.draft, isHeld: true };
    refuse(502, error instanceof ServerRefusal ? error.message : "The text couldn't be written.");
  });
};
