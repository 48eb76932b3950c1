import { type AgentChatMessage, isToolPart } from "@velto/agent-chat/messages";
import { useCurrentTime } from "@velto/agent-chat/use-current-time";
import { Collapsible, CollapsiblePanel, CollapsibleTrigger } from "@velto/ui/components/collapsible-panel";
import { ChevronRight } from "@velto/ui/components/icons/16px/chevron-right";
import { Marker, MarkerContent } from "@velto/ui/components/marker";
import { cn } from "@velto/ui/lib/parts/cn";
import { useState } from "react";
import { ChatTextPart } from "./chat-text-part";
import { ChatToolGroup } from "./chat-tool-group";
import { groupMessageParts, hasWords } from "./message-groups";
import { formatElapsedTime, type TurnTimes } from "./turn-times";

interface AssistantMessageProps extends TurnTimes {
  message: AgentChatMessage;
  turn?: { status: string } | undefined;
  isLatestMessage: boolean;
}

/** An answer: the work that led to it under a header with its time, and the last word below. */
export function AssistantMessage({ message, turn, startedAt, endedAt, isLatestMessage }: AssistantMessageProps) {
  const { id, role, parts } = message;
  const last = parts.at(-1);
  const final = turn?.status === "completed" && hasWords(last) ? last : undefined;
  const [section, setSection] = useState({ isOpen: true, hasClosedItself: false });
  if (final && !section.hasClosedItself) setSection({ isOpen: false, hasClosedItself: true });
  if (role !== "assistant") return null;

  const hasEnded = turn !== undefined && turn.status !== "active";
  const groups = groupMessageParts(parts, final !== undefined);
  const hasTools = parts.some(isToolPart);
  const shared = { createdAt: endedAt ?? startedAt, isLatestMessage };
  return (
    <div className="flex min-w-0 flex-col">
      <Collapsible
        open={section.isOpen}
        onOpenChange={(isOpen) => setSection((current) => ({ ...current, isOpen }))}
        disabled={groups.length === 0}
      >
        <CollapsibleTrigger
          className={cn(
            "group/trigger focus-visible:ring-ring w-full rounded-md outline-none focus-visible:ring-2 disabled:pointer-events-none",
            !hasTools && "invisible",
          )}
          render={(props) => (
            <Marker variant="border" render={<button type="button" {...props} />}>
              <MarkerContent>
                <Elapsed hasEnded={hasEnded} {...(startedAt && { startedAt })} {...(endedAt && { endedAt })} />
              </MarkerContent>
              {hasEnded && (
                <ChevronRight className="transition-[rotate] duration-150 group-data-panel-open/trigger:rotate-90" />
              )}
            </Marker>
          )}
        />
        <CollapsiblePanel>
          <div className="flex flex-col gap-4 pt-4">
            {groups.map((group, index) =>
              group.kind === "tools" ? (
                <ChatToolGroup key={`${id}:${index}`} parts={group.parts} messageId={id} />
              ) : (
                <ChatTextPart key={`${id}:${index}`} part={group.part} {...shared} />
              ),
            )}
          </div>
        </CollapsiblePanel>
      </Collapsible>
      {turn?.status === "cancelled" && <p className="text-muted-foreground pt-3 text-xs">Stopped</p>}
      {final && (
        <div className="pt-4">
          <ChatTextPart part={final} showFooter {...shared} />
        </div>
      )}
    </div>
  );
}

function Elapsed({ hasEnded, ...times }: TurnTimes & { hasEnded: boolean }) {
  const now = useCurrentTime(!hasEnded);
  return <span className="tabular-nums">{formatElapsedTime({ ...times, hasEnded, now })}</span>;
}
