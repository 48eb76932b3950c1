/*
 * Shows an assistant message as a foldable record of its work with the final text below. The parts
 * are cut into sections of text and tool activity, which `Work` holds open while the turn runs and
 * folds when it completes. Until then no text counts as final, so all texts stand among the work.
 * `TurnTime` heads the fold if there were tool calls, and `Activity` sums up each run of calls.
 */
import { Bubble, BubbleContent } from "@velto/ui/components/bubble";
import { Collapsible, CollapsiblePanel, CollapsibleTrigger } from "@velto/ui/components/collapsible-panel";
import { ChevronRight } from "@velto/ui/components/icons/16px/chevron-right";
import { CircleInfo16 } from "@velto/ui/components/icons/16px/circle-info";
import { Message, MessageContent } from "@velto/ui/components/message";
import { Spinner } from "@velto/ui/components/spinner";
import { memo, type ReactNode, useState } from "react";
import { useCurrentTime } from "../components/use-current-time";
import { type AgentChatMessage, isTextPart, isToolPart } from "../messages";
import type { AgentChatCapabilities } from "./capabilities";
import { ChatMessageActions } from "./message-actions";
import {
  type AssistantMessageSection,
  buildAssistantMessageSections,
  formatDuration,
  getActivityGroupState,
  summarizeToolActivity,
} from "./message-activity";
import { AssistantTextPart, messagePartKey } from "./message-parts";

/**
 * `isStreaming` and `isTurnComplete` are separate: the first says that this message grows, the
 * second decides whether its last text moves out of the fold.
 */
export interface AssistantMessageBlockProps {
  capabilities: AgentChatCapabilities;
  message: AgentChatMessage;
  isLastMessage: boolean;
  isStreaming: boolean;
  isTurnComplete: boolean;
  scrollerMessageId: string;
  /** Both in milliseconds. */
  turnStartedAt: number | undefined;
  /**
   * Also the time shown beside the final text's buttons.
   */
  turnCompletedAt: number | undefined;
}

/** A turn's work, which folds away when it is done, and its last word. */
export const AssistantMessageBlock = memo(function AssistantMessageBlock({
  capabilities,
  message,
  isLastMessage,
  isStreaming,
  isTurnComplete,
  scrollerMessageId,
  turnStartedAt,
  turnCompletedAt,
}: AssistantMessageBlockProps) {
  const { id, parts } = message;
  // For tool, text, tool, text this is 3 once the turn is complete, and the text at 1 stays in the
  // fold. It is -1 while the turn runs or if there is no text. Reading `parts[-1]` then gives
  // undefined, so nothing is drawn below the fold.
  const finalIndex = isTurnComplete ? parts.findLastIndex(isTextPart) : -1;
  const final = parts[finalIndex];
  const last = parts.at(-1);
  const sections = buildAssistantMessageSections(parts, finalIndex);
  // If a tool call is the newest part and its group still runs, this last section is left out
  // below, or the same activity would show twice. A text followed by a running call gives two
  // sections, of which one is drawn. When streaming stops, the group is drawn even if a call never
  // finished.
  const latest = sections.at(-1);
  // The status row of the list tells of it.
  const isLive =
    isStreaming &&
    last !== undefined &&
    isToolPart(last) &&
    latest?.kind === "activity" &&
    getActivityGroupState(latest.parts, capabilities).isStreaming;
  // Without a tool call the header is false, and `Work` then draws no trigger.
  const hasTools = parts.some(isToolPart);
  return (
    <Message data-message-block={scrollerMessageId}>
      <MessageContent>
        <Work
          isComplete={isTurnComplete}
          header={
            hasTools && <TurnTime isComplete={isTurnComplete} startedAt={turnStartedAt} completedAt={turnCompletedAt} />
          }
        >
          {(isLive ? sections.slice(0, -1) : sections).map((section) =>
            section.kind === "text" ? (
              <Text key={messagePartKey(id, section.part, section.partIndex)}>
                <AssistantTextPart text={section.part.text} isStreaming={isStreaming} />
              </Text>
            ) : (
              <Activity
                key={`${id}:activity:${section.firstPartIndex}`}
                section={section}
                capabilities={capabilities}
              />
            ),
          )}
        </Work>
        {final && isTextPart(final) && (
          <>
            <Text>
              <AssistantTextPart text={final.text} isStreaming={false} />
            </Text>
            <ChatMessageActions
              {...{ capabilities, message, isLastMessage, isStreaming }}
              createdAt={turnCompletedAt}
            />
          </>
        )}
      </MessageContent>
    </Message>
  );
});

const Text = ({ children }: { children: ReactNode }) => (
  <Bubble variant="ghost" className="w-full">
    <BubbleContent className="w-full">{children}</BubbleContent>
  </Bubble>
);

interface WorkProps {
  isComplete: boolean;
  header: ReactNode;
  children: ReactNode[];
}

/**
 * A message that is already complete when mounted starts folded. In between, the reader can open
 * and close it freely.
 */
function Work({ isComplete, header, children }: WorkProps) {
  // Keeps the `isComplete` last seen beside the open flag, so that a change of the prop can be
  // told from a click of the reader.
  const [state, setState] = useState({ isOpen: !isComplete, isComplete });
  // Setting state during render makes React start over before it draws the children, so the old
  // fold isn't shown first. The new state stores `isComplete`, which makes the condition false on
  // the next pass; without that it would loop. A reader's choice is overridden only when the prop
  // flips.
  if (isComplete !== state.isComplete) setState({ isOpen: !isComplete, isComplete });
  return (
    <Collapsible
      open={state.isOpen}
      onOpenChange={(isOpen) => setState((current) => ({ ...current, isOpen }))}
      className="empty:hidden"
    >
      {header && (
        <CollapsibleTrigger className="group/work flex items-center gap-2 rounded-md text-sm text-muted-foreground outline-none focus-visible:ring-2 focus-visible:ring-ring">
          {header}
          <ChevronRight className="size-4 transition-[rotate] duration-150 group-data-panel-open/work:rotate-90" />
        </CollapsibleTrigger>
      )}
      <CollapsiblePanel>
        <div className="grid gap-3 pt-3">{children}</div>
      </CollapsiblePanel>
    </Collapsible>
  );
}

interface TurnTimeProps {
  isComplete: boolean;
  startedAt: number | undefined;
  completedAt: number | undefined;
}

function TurnTime({ isComplete, startedAt, completedAt }: TurnTimeProps) {
  // Must stand before the early return, since hooks have to run in the same order on every render.
  const now = useCurrentTime(!isComplete);
  if (isComplete) {
    // One missing end is enough to drop the duration and say just "Worked".
    const isKnown = startedAt !== undefined && completedAt !== undefined;
    return <span>{isKnown ? `Worked for ${formatDuration({ startedAt, completedAt })}` : "Worked"}</span>;
  }
  // Rounded down and held at zero or above, in case the clock is behind `startedAt`. From 10000 to
  // 12900 ms gives "2 seconds".
  const seconds = startedAt === undefined ? 0 : Math.max(0, Math.floor((now - startedAt) / 1000));
  return (
    <>
      <Spinner aria-hidden="true" />
      <span className="tabular-nums">{`Working for ${seconds} ${seconds === 1 ? "second" : "seconds"}`}</span>
    </>
  );
}

/**
 * How many items the closed line names. With five items the first three are joined by commas, and
 * the other two appear in the opened list.
 */
const NAMED = 3;

interface ActivityProps {
  section: Extract<AssistantMessageSection, { kind: "activity" }>;
  capabilities: AgentChatCapabilities;
}

/**
 * A running group shows a spinner and its newest known call, a settled one its icon and summary.
 */
function Activity({ section: { parts }, capabilities }: ActivityProps) {
  const { isStreaming, latestActivityText } = getActivityGroupState(parts, capabilities);
  const { icon: Icon, items } = summarizeToolActivity(parts, capabilities);
  // Calls without a known action produce no items. A settled group of such calls vanishes, while a
  // running one still shows "Working…" with nothing to open.
  if (!isStreaming && items.length === 0) return null;
  const summary = items
    .slice(0, NAMED)
    .map(({ text }) => text)
    .join(", ");
  return (
    <Collapsible disabled={items.length === 0}>
      <CollapsibleTrigger className="group/activity flex w-full items-center gap-2 rounded-md text-left text-sm text-muted-foreground outline-none focus-visible:ring-2 focus-visible:ring-ring">
        {isStreaming ? <Spinner aria-hidden="true" /> : <Icon className="size-4 shrink-0" />}
        <span className="min-w-0 truncate">{isStreaming ? (latestActivityText ?? "Working…") : summary}</span>
        {!isStreaming && (
          <ChevronRight className="size-4 shrink-0 transition-[rotate] duration-150 group-data-panel-open/activity:rotate-90" />
        )}
      </CollapsibleTrigger>
      <CollapsiblePanel>
        <ul className="grid gap-2 pt-2 pl-6">
          {items.map(({ key, text, icon: ItemIcon = CircleInfo16 }) => (
            <li key={key} className="flex items-center gap-2 text-sm text-muted-foreground">
              <ItemIcon className="size-4 shrink-0" />
              {text}
            </li>
          ))}
        </ul>
      </CollapsiblePanel>
    </Collapsible>
  );
}
