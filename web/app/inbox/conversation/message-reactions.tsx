import type { ReactionView } from "@velto/sms/views";
import { cn } from "@velto/ui/lib/parts/cn";
import { AddReaction } from "./add-reaction";
import { ReactionSymbol } from "./reaction-symbol";

const SHOWN = 2;

interface MessageReactionsProps {
  /** All reactions to the message. */
  reactions: readonly ReactionView[];
  partIndex: number;
  /** The side of the bubble on whose edge the reactions sit. */
  align: "start" | "end";
  /** Lets the member choose a reaction. A "-" before the reaction takes it back. */
  onReact?: (reaction: string, partIndex: number) => void;
}

const CHIP =
  "flex h-5 min-w-5 items-center justify-center gap-0.5 rounded-full px-1.5 text-xs tabular-nums ring-2 ring-background";

export function MessageReactions({ reactions, partIndex, align, onReact }: MessageReactionsProps) {
  const own = reactions.filter((reaction) => reaction.partIndex === partIndex);
  const mine = own.find(({ isFromViewer }) => isFromViewer);
  const ordered = mine ? [mine, ...own.filter((reaction) => reaction !== mine)] : own;
  const summary = own.map(({ reaction, names }) => `${reaction}: ${names.join(", ")}`).join("; ");
  return (
    <>
      {own.length > 0 && (
        <div
          role="img"
          aria-label={`Reactions: ${summary}`}
          title={summary}
          className={cn(
            "absolute top-0 z-10 flex -translate-y-3/5 gap-0.5",
            align === "start" ? "-left-1.5" : "-right-1.5",
          )}
        >
          {ordered.slice(0, SHOWN).map(({ reaction, count, isFromViewer }) => (
            <span key={reaction} className={cn(CHIP, isFromViewer ? "bg-app-blue text-white" : "bg-muted")}>
              <ReactionSymbol reaction={reaction} />
              {count > 1 && count}
            </span>
          ))}
          {ordered.length > SHOWN && <span className={cn(CHIP, "bg-muted")}>+{ordered.length - SHOWN}</span>}
        </div>
      )}
      {onReact && <AddReaction own={mine?.reaction} onReact={(reaction) => onReact(reaction, partIndex)} />}
    </>
  );
}
