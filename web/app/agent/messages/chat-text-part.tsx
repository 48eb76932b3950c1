import { MessageActionButton } from "@velto/agent-chat/components/message-action-button";
import type { AgentTextPart } from "@velto/agent-chat/messages";
import { Bubble, BubbleContent } from "@velto/ui/components/bubble";
import { SquareBehindSquare16 } from "@velto/ui/components/icons/16px/square-behind-square";
import { Message, MessageContent, MessageFooter } from "@velto/ui/components/message";
import { cn } from "@velto/ui/lib/parts/cn";
import { format } from "date-fns";
import { copyText } from "@/lib/copy-text";
import { preloadable } from "@/lib/data/preloadable";
import { dynamic } from "@/lib/navigation/dynamic";
import { chatDisplayText } from "../chat/chat-text";

const AgentMarkdown = dynamic(async () => (await import("./agent-markdown")).AgentMarkdown, { isSoon: true });

export const DATE_FORMAT = "MMM d, yyyy";
export const SHOWN_ON_HOVER =
  "opacity-0 transition-opacity group-hover/message:opacity-100 group-focus-within/message:opacity-100";

interface ChatTextPartProps {
  part: AgentTextPart;
  createdAt?: string | undefined;
  isLatestMessage: boolean;
  showFooter?: boolean;
}

/** Words of the agent. */
export const ChatTextPart = preloadable(function ChatTextPart({
  part,
  createdAt,
  isLatestMessage,
  showFooter = false,
}: ChatTextPartProps) {
  const text = part.text.trim();
  if (!text) return null;
  return (
    <Message>
      <MessageContent>
        <Bubble variant="ghost" className="w-full">
          <BubbleContent className="w-full">
            <AgentMarkdown text={text} isStreaming={part.state === "streaming"} />
          </BubbleContent>
        </Bubble>
        {showFooter && (
          <MessageFooter className="flex h-6 items-center gap-2">
            <MessageActionButton
              tooltip="Copy response"
              className={cn("-ml-1", !isLatestMessage && SHOWN_ON_HOVER)}
              onClick={() =>
                void copyText(chatDisplayText(text), { copied: { type: "info", title: "Copied to clipboard" } })
              }
            >
              <SquareBehindSquare16 />
            </MessageActionButton>
            {createdAt && <time className={SHOWN_ON_HOVER}>{format(createdAt, DATE_FORMAT)}</time>}
          </MessageFooter>
        )}
      </MessageContent>
    </Message>
  );
});
