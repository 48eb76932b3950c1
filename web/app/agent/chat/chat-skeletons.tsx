import { Skeleton as Block } from "@velto/ui/components/block-skeleton";
import { Bubble, BubbleContent } from "@velto/ui/components/bubble";
import { Marker, MarkerContent } from "@velto/ui/components/marker";
import { Message, MessageContent } from "@velto/ui/components/message";
import { Skeleton } from "@velto/ui/components/skeleton";
import { cn } from "@velto/ui/lib/parts/cn";
import type { ReactNode } from "react";
import { LoanChatComposer } from "../composer/loan-chat-composer";
import { ChatViewLayout, chatMessagesClassName, GUTTER } from "./chat-view-layout";

const PROMPTS = [
  "Review my pipeline for this week.",
  "Which loans should I follow up on?",
  "Help me prepare the next steps.",
];
const PARAGRAPHS = [
  ["w-full", "w-11/12", "w-3/4"],
  ["w-5/6", "w-1/2"],
];

const FADING =
  "[mask-image:linear-gradient(to_bottom,black_40%,transparent),linear-gradient(to_right,black_60%,transparent)] [mask-composite:intersect]";

/** In the place of the messages, and in their shape. */
export function ChatMessagesSkeleton({ className }: { className?: string }) {
  return (
    <div
      role="status"
      aria-busy="true"
      aria-label="Loading messages"
      className={cn("bg-background pointer-events-none", GUTTER, className)}
    >
      <div className={cn(chatMessagesClassName, FADING)}>
        {PROMPTS.map((prompt) => (
          <div key={prompt} className="flex flex-col gap-6">
            <Message align="end">
              <MessageContent>
                <Bubble variant="muted">
                  <BubbleContent>
                    <Skeleton>{prompt}</Skeleton>
                  </BubbleContent>
                </Bubble>
              </MessageContent>
            </Message>
            <Marker variant="border">
              <MarkerContent>
                <Skeleton>Worked for 0m 12s</Skeleton>
              </MarkerContent>
            </Marker>
            {PARAGRAPHS.map((lines) => (
              <div key={lines[0]} className="grid gap-2.5">
                {lines.map((width) => (
                  <Block key={width} className={cn("h-3.5", width)} />
                ))}
              </div>
            ))}
          </div>
        ))}
      </div>
    </div>
  );
}

const ignore = () => undefined;

export function ChatViewSkeleton({ composer }: { composer?: ReactNode }) {
  const closed = (
    <LoanChatComposer
      value=""
      onChange={ignore}
      onSubmit={ignore}
      onStop={ignore}
      placeholder="Do anything…"
      disabled
      autoFocus={false}
      attachments="hidden"
    />
  );
  return (
    <ChatViewLayout composer={composer ?? closed}>
      <ChatMessagesSkeleton className="min-h-0 flex-1" />
    </ChatViewLayout>
  );
}
