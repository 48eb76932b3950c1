import { type AgentChatMessage, isToolPart } from "@velto/agent-chat/messages";
import { Marker, MarkerContent } from "@velto/ui/components/marker";
import { TextShimmer } from "@velto/ui/components/text-shimmer";

const THINKING = "Thinking…";

/** What the agent does right now, by the last thing it has said or begun. */
export function thinkingText(message: AgentChatMessage | undefined): string {
  const last = message?.parts.at(-1);
  if (!last) return THINKING;
  if (isToolPart(last)) return last.label ?? THINKING;
  if (last.type !== "reasoning" || !("text" in last)) return THINKING;
  return /\*\*(.*)\*\*/.exec(last.text)?.[1]?.trim() || THINKING;
}

/** Keeps its place when nothing goes on, so that the page stands still when a turn ends. */
export function ThinkingIndicator({ active, message }: { active: boolean; message: AgentChatMessage | undefined }) {
  return active ? (
    <Marker role="status">
      <MarkerContent className="truncate">
        <TextShimmer>{thinkingText(message)}</TextShimmer>
      </MarkerContent>
    </Marker>
  ) : (
    <Marker aria-hidden="true" className="invisible">
      <MarkerContent>{THINKING}</MarkerContent>
    </Marker>
  );
}
