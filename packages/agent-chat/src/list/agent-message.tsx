/*
 * Chooses the look of one row by the message's role. An assistant message goes to
 * `AssistantMessageBlock` with the turn's state, a user message becomes a bubble at the end side
 * with its actions below, and a system message has its own component. The component is memoized,
 * so a row whose props are all unchanged doesn't render again.
 */
import { Bubble, BubbleContent } from "@velto/ui/components/bubble";
import { Message, MessageContent } from "@velto/ui/components/message";
import { MessageScrollerItem } from "@velto/ui/components/message-scroller";
import { memo } from "react";
import { AgentSystemMessage } from "../components/agent-system-message";
import type { InputRequestActionsProps } from "../components/input-request-actions";
import { isTextPart } from "../messages";
import { AssistantMessageBlock, type AssistantMessageBlockProps } from "./assistant-message-block";
import { DEFAULT_AGENT_CHAT_CAPABILITIES } from "./capabilities";
import { ChatMessageActions } from "./message-actions";
import { AgentMessageParts } from "./message-parts";

/**
 * `capabilities` is optional here and required in the block, since the default is filled in
 * between. `createdAt` must be passed even when it is unknown.
 */
type AgentMessageProps = Omit<AssistantMessageBlockProps, "capabilities"> &
  Partial<Pick<AssistantMessageBlockProps, "capabilities">> &
  Omit<InputRequestActionsProps, "part"> & { createdAt: number | undefined };

/** One message of any side. */
export const AgentMessage = memo(function AgentMessage({
  capabilities = DEFAULT_AGENT_CHAT_CAPABILITIES,
  canRespond,
  onInputResponses,
  createdAt,
  ...block
}: AgentMessageProps) {
  // `block` stays whole to be spread into the assistant branch. `createdAt` was taken out before,
  // because that branch shows the turn's completion time instead.
  const { message, isLastMessage, isStreaming, scrollerMessageId } = block;
  const isUser = message.role === "user";
  return (
    <MessageScrollerItem messageId={scrollerMessageId} scrollAnchor={isUser}>
      {message.role === "system" && <AgentSystemMessage message={message} />}
      {message.role === "assistant" && (
        <AssistantMessageBlock key={message.id} capabilities={capabilities} {...block} />
      )}
      {isUser && (
        <Message align="end">
          <MessageContent>
            <Bubble variant="secondary">
              <BubbleContent>
                <AgentMessageParts
                  {...{ canRespond, capabilities, onInputResponses }}
                  isUser
                  isStreaming={false}
                  lastTextIndex={message.parts.findLastIndex(isTextPart)}
                  parts={message.parts}
                />
              </BubbleContent>
            </Bubble>
            <ChatMessageActions {...{ capabilities, message, isLastMessage, isStreaming, createdAt }} />
          </MessageContent>
        </Message>
      )}
    </MessageScrollerItem>
  );
});
