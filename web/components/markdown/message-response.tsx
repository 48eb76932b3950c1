import { Markdown } from "@velto/ui/components/markdown";
import { cn } from "@velto/ui/lib/cn";
import { guardedLink } from "./guarded-link";

interface MessageResponseProps {
  /** Markdown, from whomever. */
  children: string;
  className?: string;
}

/** Strangers write these texts: links leave the program by its own way. */
const OutsideLink = guardedLink((href) => /^(https?:|mailto:)/i.test(href));

/** Signs in a clumsy or evil order take the square of their number: with a hundred thousand the window stands still. */
const LONGEST_FORMATTED = 10_000;

/** Formatted text from messages and imports. The longest are letters, which have no formats. */
export const MessageResponse = ({ children, className }: MessageResponseProps) =>
  children.length > LONGEST_FORMATTED ? (
    <p className={cn("text-sm leading-relaxed wrap-anywhere whitespace-pre-wrap", className)}>{children}</p>
  ) : (
    <Markdown link={OutsideLink} className={className}>
      {children}
    </Markdown>
  );
