import type { AgentToolPart } from "@velto/agent-chat/messages";
import { Collapsible, CollapsiblePanel, CollapsibleTrigger } from "@velto/ui/components/collapsible-panel";
import { ChevronRight } from "@velto/ui/components/icons/16px/chevron-right";
import { Marker, MarkerContent, MarkerIcon } from "@velto/ui/components/marker";
import type { ReactElement } from "react";
import { getChatToolIcon } from "./chat-tool-icon";
import { getChatToolPresentation } from "./chat-tool-presentation";
import { buildTriggerText } from "./chat-tool-summary";

/** What the agent did between two texts: one line, or one for several that opens. */
export function ChatToolGroup({ parts, messageId }: { parts: readonly AgentToolPart[]; messageId: string }) {
  const [first, second] = parts;
  if (!first) return null;
  if (!second) return <ToolLine part={first} />;
  return (
    <Collapsible>
      <CollapsibleTrigger
        className="group/trigger focus-visible:ring-ring w-full rounded-md outline-none focus-visible:ring-2"
        render={(props) => (
          <Marker render={<button type="button" {...props} />}>
            <MarkerIcon>{getChatToolIcon(first.toolName)}</MarkerIcon>
            <MarkerContent>{buildTriggerText(parts)}</MarkerContent>
            <ChevronRight className="opacity-0 transition-[opacity,rotate] duration-150 group-hover/trigger:opacity-100 group-focus-visible/trigger:opacity-100 group-data-panel-open/trigger:rotate-90 group-data-panel-open/trigger:opacity-100" />
          </Marker>
        )}
      />
      <CollapsiblePanel>
        <section
          aria-label="Tool activity details"
          // Long names are read by scrolling, with the keyboard too.
          // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
          tabIndex={0}
          className="focus-visible:ring-ring overflow-x-auto rounded-md pt-2 pl-6 outline-none focus-visible:ring-2 focus-visible:ring-inset"
        >
          <ul className="grid w-fit min-w-full gap-2">
            {parts.map((part) => (
              <ToolLine key={`${messageId}:${part.toolCallId}`} part={part} render={<li />} />
            ))}
          </ul>
        </section>
      </CollapsiblePanel>
    </Collapsible>
  );
}

function ToolLine({ part, render }: { part: AgentToolPart; render?: ReactElement }) {
  const { label, status } = getChatToolPresentation(part);
  return (
    <Marker data-status={status} {...(render && { render, className: "whitespace-nowrap" })}>
      <MarkerIcon>{getChatToolIcon(part.toolName)}</MarkerIcon>
      <MarkerContent>{label}</MarkerContent>
    </Marker>
  );
}
