/*
 * Draws a conversation as one row per message, each from `AgentMessage`, in a scroller that
 * follows new content. The host's `enhanceMessage` runs over the messages first, and the rows, the
 * status text and the transcript dialog use its results. The events become a map of turn states,
 * and each row looks up its turn there to learn when it started and whether it is complete. While
 * `isBusy` holds, `ThinkingMessage` follows the last row and says what happens now. The plan below
 * the scroller reads the messages as they came in.
 */
import {
  MessageScroller,
  MessageScrollerContent,
  MessageScrollerItem,
  MessageScrollerProvider,
  MessageScrollerViewport,
} from "@velto/ui/components/message-scroller";
import { TextShimmer } from "@velto/ui/components/text-shimmer";
import { ThinkingOrb } from "@velto/ui/components/thinking-orb";
import { TipProvider } from "@velto/ui/components/tip";
import type { InputRequestActionsProps } from "../components/input-request-actions";
import type { AgentChatEvent } from "../events";
import { type AgentChatMessage, isTextPart } from "../messages";
import { AgentMessage } from "./agent-message";
import { type AgentChatCapabilities, DEFAULT_AGENT_CHAT_CAPABILITIES } from "./capabilities";
import { getStreamingReasoningIndicator, getThinkingIndicatorText } from "./message-activity";
import { Todos } from "./todos";
import { TranscriptDialog } from "./transcript-dialog";
import { getCurrentAssistantMessage, getTurnRenderStates } from "./turn-states";

/**
 * Everything inherited here ends up in `answering` and is spread onto each row unchanged.
 */
export interface AgentMessageListProps extends Omit<InputRequestActionsProps, "part"> {
  capabilities?: AgentChatCapabilities;
  /**
   * Prefixes the row ids, so rows of two chats don't share a React key.
   */
  chatId: string;
  events: readonly AgentChatEvent[];
  /** The agent works on a turn. */
  isBusy: boolean;
  /** The last message still grows. */
  isStreaming: boolean;
  messages: readonly AgentChatMessage[];
}

/**
 * A whole conversation: messages, what the agent does right now, and its plan. Only the gallery shows it: the workspace
 * draws its chats in `web/app/agent`.
 */
export function AgentMessageList({
  capabilities = DEFAULT_AGENT_CHAT_CAPABILITIES,
  chatId,
  events,
  isBusy,
  isStreaming,
  messages,
  ...answering
}: AgentMessageListProps) {
  // The fallback is needed although the default capabilities name the tool: they apply only when
  // the whole prop is missing, so a host object without `planToolName` lands here.
  const { enhanceMessage, planToolName = "todo" } = capabilities;
  // One result per message keeps indexes and length equal in both arrays. `map` also passes the
  // index and the array as further arguments. `AgentMessage` is memoized, so an enhancer that
  // builds a new object for an unchanged message makes its row render again.
  const presented = enhanceMessage ? messages.map(enhanceMessage) : messages;
  const reply = getCurrentAssistantMessage(presented);
  const reasoning = getStreamingReasoningIndicator(reply);
  const last = presented.at(-1);
  // With a user message at the end this is undefined, so the orb can't show "composing" before the
  // reply has a part.
  const lastPart = last?.role === "assistant" ? last.parts.at(-1) : undefined;
  const states = getTurnRenderStates(events);
  const latest = getCurrentAssistantMessage(messages);
  const latestTurn = latest?.metadata?.turnId;
  const isPlanDone =
    latestTurn !== undefined &&
    events.some(({ type, data }) => type === "step.completed" && data.turnId === latestTurn);
  return (
    <TipProvider>
      <div className="flex min-h-0 flex-1 flex-col">
        <MessageScrollerProvider autoScroll defaultScrollPosition="last-anchor" scrollPreviousItemPeek={64}>
          <MessageScroller>
            <MessageScrollerViewport>
              <MessageScrollerContent className="mx-auto w-full max-w-[80ch] p-4" aria-busy={isBusy}>
                {presented.map((message, index) => {
                  // May be undefined. The row then gets no times, and its completeness follows
                  // from streaming: a growing assistant message at the end counts as unfinished,
                  // every other row as complete.
                  const state = states.get(message.metadata?.turnId ?? "");
                  const isLast = index === messages.length - 1;
                  const isGrowing = isStreaming && isLast;
                  // Built from the position, not the message's id, so a row stays mounted when its
                  // id changes. The third message of chat "a" is "a:message:2".
                  const scrollerMessageId = `${chatId}:message:${index}`;
                  return (
                    <AgentMessage
                      key={scrollerMessageId}
                      {...answering}
                      {...{ capabilities, message, scrollerMessageId }}
                      createdAt={state?.displayAt}
                      isLastMessage={isLast}
                      isStreaming={isGrowing}
                      isTurnComplete={state?.isComplete ?? !(isGrowing && message.role === "assistant")}
                      turnStartedAt={state?.startedAt}
                      turnCompletedAt={state?.completedAt}
                    />
                  );
                })}
                {isBusy && (
                  <ThinkingMessage
                    messageId={`${chatId}:thinking`}
                    text={reasoning?.text ?? getThinkingIndicatorText(reply?.parts ?? [], capabilities)}
                    isReasoning={reasoning !== undefined}
                    isCreatingText={lastPart !== undefined && isTextPart(lastPart) && lastPart.state === "streaming"}
                  />
                )}
              </MessageScrollerContent>
            </MessageScrollerViewport>
            <TranscriptDialog events={events} messages={presented} />
          </MessageScroller>
        </MessageScrollerProvider>
        <Todos isDone={isPlanDone} mostRecentAssistantMessage={latest} toolName={planToolName} />
      </div>
    </TipProvider>
  );
}

/**
 * Both flags can be true at once. Writing text then decides the orb, while the text is still cut
 * as a thought.
 */
interface ThinkingMessageProps {
  messageId: string;
  text: string;
  isReasoning: boolean;
  isCreatingText: boolean;
}

/**
 * The polite status role lets a screen reader announce a new text without interrupting. A
 * thought's lead-in is written by the model and can be long, so it is truncated to one line.
 */
export function ThinkingMessage({ messageId, text, isReasoning, isCreatingText }: ThinkingMessageProps) {
  return (
    <MessageScrollerItem messageId={messageId}>
      <div role="status" aria-live="polite" className="flex min-w-0 items-center gap-2 text-sm text-muted-foreground">
        <ThinkingOrb state={isCreatingText ? "composing" : isReasoning ? "solving" : "working"} size={20} />
        <TextShimmer className={isReasoning ? "min-w-0 truncate" : ""}>{text}</TextShimmer>
      </div>
    </MessageScrollerItem>
  );
}
