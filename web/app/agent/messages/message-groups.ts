import {
  type AgentChatPart,
  type AgentTextPart,
  type AgentToolPart,
  isTextPart,
  isToolPart,
} from "@velto/agent-chat/messages";

export type MessageGroup = { kind: "tools"; parts: AgentToolPart[] } | { kind: "text"; part: AgentTextPart };

export const hasWords = (part: AgentChatPart | undefined): part is AgentTextPart & { type: "text" } =>
  part !== undefined && isTextPart(part) && part.text.trim() !== "";

/**
 * What stands under the header of an answer: each run of tools that words have followed, and the words. The latest run
 * shows in the thinking line instead.
 */
export function groupMessageParts(parts: readonly AgentChatPart[], isEnded: boolean): MessageGroup[] {
  const groups: MessageGroup[] = [];
  let run: AgentToolPart[] = [];
  for (const [index, part] of parts.entries()) {
    if (isToolPart(part)) run.push(part);
    if (!hasWords(part)) continue;
    if (run.length > 0) groups.push({ kind: "tools", parts: run });
    run = [];
    if (!isEnded || index < parts.length - 1) groups.push({ kind: "text", part });
  }
  return groups;
}
