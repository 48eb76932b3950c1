import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";
import { createPart } from "../lib/parts/create-part";

export const MessageGroup = createPart("MessageGroup", "div", "message-group", "flex min-w-0 flex-col gap-2");

export type MessageProps = ComponentProps<"div"> & {
  /** The member's own messages stand at the end. */
  align?: "start" | "end";
};

/** One row of a conversation: a face, then what was said. */
export function Message({ align = "start", className, ...props }: MessageProps) {
  return (
    <div
      data-slot="message"
      data-align={align}
      className={cn("group/message flex w-full min-w-0 gap-2 data-[align=end]:flex-row-reverse", className)}
      {...props}
    />
  );
}

export const MessageContent = createPart(
  "MessageContent",
  "div",
  "message-content",
  "flex w-full min-w-0 flex-col gap-2.5 wrap-break-word group-data-[align=end]/message:*:data-slot:self-end",
);

/** In line with the text of the bubbles, which a bubble without a box doesn't indent. */
const LINE =
  "max-w-full min-w-0 px-3 text-xs font-medium text-muted-foreground group-has-[[data-slot=bubble][data-variant=ghost]]/message:px-0";

export const MessageHeader = createPart("MessageHeader", "div", "message-header", LINE);

export const MessageFooter = createPart(
  "MessageFooter",
  "div",
  "message-footer",
  `${LINE} group-data-[align=end]/message:text-end`,
);
