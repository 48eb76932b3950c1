/*
 * Draws the footer below a message: its buttons and the time. Copying is offered for every message
 * that isn't streaming, editing only for user messages, and editing or continuing elsewhere only
 * if the host passes a callback. The last message keeps its buttons in view, while the time
 * appears on hover or focus in every row.
 */
import { EditSmall16 } from "@velto/ui/components/icons/16px/edit-small";
import { BubbleWideSparkle16 } from "@velto/ui/components/icons/16px/bubble-wide-sparkle";
import { SquareBehindSquare16 } from "@velto/ui/components/icons/16px/square-behind-square";
import { MessageFooter } from "@velto/ui/components/message";
import { cn } from "@velto/ui/lib/parts/cn";
import { MessageActionButton } from "../components/message-action-button";
import { type AgentChatMessage, isTextPart } from "../messages";
import type { AgentChatCapabilities } from "./capabilities";
import { formatConversationDate } from "./message-activity";

interface ChatMessageActionsProps {
  capabilities: AgentChatCapabilities;
  message: AgentChatMessage;
  isLastMessage: boolean;
  isStreaming: boolean;
  /** In milliseconds. */
  createdAt: number | undefined;
}

/**
 * Works only inside an ancestor marked `group/message`. The focus variant brings the buttons into
 * view for keyboard users too.
 */
const ON_HOVER = "opacity-0 transition-opacity group-hover/message:opacity-100 group-focus-within/message:opacity-100";

/** What can be done with a message, and when it was written. */
export function ChatMessageActions({
  capabilities: { onMessageCopied, onEditMessage, onContinueInNewChat },
  message,
  isLastMessage,
  isStreaming,
  createdAt,
}: ChatMessageActionsProps) {
  // A growing message has no actions, so half a text can't be copied or edited.
  if (isStreaming) return null;
  // Joins the text parts by line breaks and leaves tool calls out. The host hears of it after the
  // clipboard write succeeded. Both steps are awaited, so a refusal by either ends in the `catch`
  // of the click handler and shows nothing.
  const copy = async () => {
    const text = message.parts.filter(isTextPart).map((part) => part.text);
    await navigator.clipboard.writeText(text.join("\n"));
    await onMessageCopied?.(message);
  };
  const isUser = message.role === "user";
  return (
    <MessageFooter className={cn("flex h-6 items-center gap-1", isUser && "flex-row-reverse")}>
      <span className={cn("flex", isUser && "flex-row-reverse", !isLastMessage && ON_HOVER)}>
        {isUser && onEditMessage && (
          <MessageActionButton tooltip="Edit" onClick={() => onEditMessage(message)}>
            <EditSmall16 />
          </MessageActionButton>
        )}
        <MessageActionButton tooltip="Copy" onClick={() => void copy().catch(() => undefined)}>
          <SquareBehindSquare16 />
        </MessageActionButton>
        {onContinueInNewChat && (
          <MessageActionButton tooltip="Continue in a new chat" onClick={() => onContinueInNewChat(message)}>
            <BubbleWideSparkle16 />
          </MessageActionButton>
        )}
      </span>
      {createdAt !== undefined && <time className={ON_HOVER}>{formatConversationDate(new Date(createdAt))}</time>}
    </MessageFooter>
  );
}
