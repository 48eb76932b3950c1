import { Marker, MarkerContent, MarkerIcon } from "@velto/ui/components/marker";
import { Spinner } from "@velto/ui/components/spinner";
import { Minimize2Icon } from "lucide-react";
import { type AgentChatMessage, messageText } from "../messages";

/** Tells that the agent has summed up what was said before. */
export function AgentSystemMessage({ message }: { message: AgentChatMessage }) {
  return (
    <Marker variant="separator">
      <MarkerIcon>{message.metadata?.compaction?.state === "compacting" ? <Spinner /> : <Minimize2Icon />}</MarkerIcon>
      <MarkerContent className="shrink!">{messageText(message)}</MarkerContent>
    </Marker>
  );
}
