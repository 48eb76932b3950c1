import type { AttachmentView, MessageView, StoredMessageView } from "@velto/sms/views";
import { AttachmentGroup } from "@velto/ui/components/attachment";
import { Bubble, BubbleContent } from "@velto/ui/components/bubble";
import { cn } from "@velto/ui/lib/parts/cn";
import { useLayoutEffect, useRef } from "react";
import { AddPaperButton } from "@/app/loan/entry/add-paper-button";
import { fitBubble } from "./fit-bubble";
import { MessageAttachment } from "./message-attachment";
import { MessageReactions } from "./message-reactions";

export type OnReact = (message: StoredMessageView, reaction: string, partIndex: number) => void;

interface MessageBubbleProps {
  message: MessageView;
  /** Shown beside the bubble under the pointer. */
  timeLabel: string;
  onReact?: OnReact;
}

export function MessageBubble({ message, timeLabel, onReact }: MessageBubbleProps) {
  const { attachments, body = "", isFromViewer, reactions } = message;
  const hasBody = body.trim() !== "";
  const bodyPart = ("bodyPartIndex" in message && message.bodyPartIndex) || 0;
  const partOf = ({ partIndex }: AttachmentView, place: number) => partIndex ?? place + (hasBody ? 1 : 0);
  const hasReaction = (partIndex: number) => reactions.some((reaction) => reaction.partIndex === partIndex);
  const side = isFromViewer ? "start" : "end";
  const isOpenToReactions = !isFromViewer && "reactionTarget" in message && message.reactionTarget;
  const react =
    onReact && isOpenToReactions
      ? (reaction: string, partIndex: number) => onReact(message, reaction, partIndex)
      : undefined;
  return (
    <div className={cn("group/row relative flex w-full flex-col gap-1", isFromViewer ? "items-end" : "items-start")}>
      {attachments.length > 0 && (
        <AttachmentGroup
          className={cn(
            // A scrolling element cuts off what lies at its edges: leave room for reactions and focus rings.
            "-mx-2 -my-0.5 max-w-4/5 scroll-px-2 px-2 py-0.5",
            attachments.some((media, place) => hasReaction(partOf(media, place))) && "pt-3",
          )}
        >
          {attachments.map((media, place) => (
            <div key={media.externalId} className={cn("relative", react && "me-8")}>
              <MessageAttachment attachment={media} messageId={"id" in message ? message.id : undefined} />
              <MessageReactions reactions={reactions} partIndex={partOf(media, place)} align={side} onReact={react} />
              {!isFromViewer && message.sender && <AddMedia media={media} from={message.sender.phoneNumber} />}
            </div>
          ))}
        </AttachmentGroup>
      )}
      {hasBody && (
        <Bubble
          variant={isFromViewer ? "default" : "muted"}
          align={isFromViewer ? "end" : "start"}
          className={cn(hasReaction(bodyPart) && "mt-3")}
        >
          <BubbleText body={body} isFromViewer={isFromViewer} />
          <MessageReactions reactions={reactions} partIndex={bodyPart} align={side} onReact={react} />
        </Bubble>
      )}
      <span
        className={cn(
          "pointer-events-none absolute bottom-2 hidden text-xs whitespace-nowrap text-muted-foreground opacity-0 transition-opacity group-hover/row:opacity-100 @md:block",
          isFromViewer ? "left-full ms-2" : "right-full me-2",
        )}
      >
        {timeLabel}
      </span>
    </div>
  );
}

const PAPERS = /^application\/pdf$|^image\/(jpeg|png|webp)$/;

/** Files photos of papers that a borrower sent by text among the loan's documents. */
function AddMedia({
  media: { contentType: type, filename: name, url },
  from,
}: {
  media: AttachmentView;
  from: string;
}) {
  if (!url || !PAPERS.test(type)) return null;
  const read = async () => new File([await (await fetch(url)).blob()], name, { type });
  return <AddPaperButton className="mt-1" {...{ name, from, read }} />;
}

function BubbleText({ body, isFromViewer }: { body: string; isFromViewer: boolean }) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => fitBubble(box.current!, body), [body]);
  return (
    <BubbleContent
      ref={box}
      className={cn(
        "box-border whitespace-pre-wrap select-text [unicode-bidi:plaintext]",
        isFromViewer && "bg-app-blue text-white",
      )}
    >
      {body}
    </BubbleContent>
  );
}
