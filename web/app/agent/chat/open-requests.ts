import { type AgentToolPart, isToolPart } from "@velto/agent-chat/messages";
import type { AgentChatContextValue } from "./chat-context";

/** The calls with which the agent waits: for consent to a change, or for an answer. */
export function openRequests({
  data,
  conversation,
}: Pick<AgentChatContextValue["chat"], "data" | "conversation">): AgentToolPart[] {
  // A notice may follow the reply that still asks.
  const asking = data.messages.findLast(
    ({ role, metadata }) => role === "assistant" && conversation.turns[metadata?.turnId ?? ""]?.status === "active",
  );
  return (asking?.parts ?? [])
    .filter(isToolPart)
    .filter(({ toolMetadata }) => toolMetadata?.ryn?.inputRequest && !toolMetadata.ryn.inputResponse);
}
