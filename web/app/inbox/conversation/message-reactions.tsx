import type { ReactionView } from "@velto/sms/views";
import { classicReactionIcons } from "@velto/ui/components/classic-reactions";
import { cn } from "@velto/ui/lib/cn";

const SHOWN = 2;

/** A classic reaction's sign, or the emoji itself. */
export function ReactionSymbol({ reaction }: { reaction: string }) {
  if (!Object.hasOwn(classicReactionIcons, reaction)) return <span aria-hidden="true">{reaction}</span>;
  const Icon = classicReactionIcons[reaction as keyof typeof classicReactionIcons];
  return <Icon aria-hidden="true" className="size-3" />;
}

interface MessageReactionsProps {
  /** All of the message. */
  reactions: readonly ReactionView[];
  partIndex: number;
  /** The side of the part on whose edge they sit. */
  align: "start" | "end";
}

const CHIP =
  "flex h-5 min-w-5 items-center justify-center gap-0.5 rounded-full px-1.5 text-xs tabular-nums ring-2 ring-background";

export function MessageReactions({ reactions, partIndex, align }: MessageReactionsProps) {
  const own = reactions.filter((reaction) => reaction.partIndex === partIndex);
  if (own.length === 0) return null;
  const mine = own.find(({ isFromViewer }) => isFromViewer);
  const ordered = mine ? [mine, ...own.filter((reaction) => reaction !== mine)] : own;
  const summary = own.map(({ reaction, names }) => `${reaction}: ${names.join(", ")}`).join("; ");
  return (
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
  );
}
