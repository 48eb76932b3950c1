import { classicReactionIcons } from "@velto/ui/components/classic-reactions";

/** A classic reaction's sign, or the emoji itself. */
export function ReactionSymbol({ reaction, className = "size-3" }: { reaction: string; className?: string }) {
  if (!Object.hasOwn(classicReactionIcons, reaction)) return <span aria-hidden="true">{reaction}</span>;
  const Icon = classicReactionIcons[reaction as keyof typeof classicReactionIcons];
  return <Icon aria-hidden="true" className={className} />;
}
