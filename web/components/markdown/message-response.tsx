import { Markdown } from "@velto/ui/components/markdown";
import { cn } from "@velto/ui/lib/parts/cn";
import { isFormattable } from "@velto/ui/lib/text/formattable";
import { guardedLink } from "./guarded-link";

interface MessageResponseProps {
  /** Markdown, from whomever. */
  children: string;
  className?: string;
}

/** Strangers write these texts: links leave the program by its own way. */
const OutsideLink = guardedLink((href) => /^(https?:|mailto:)/i.test(href));

/** Formatted text from messages and imports. */
export const MessageResponse = ({ children, className }: MessageResponseProps) =>
  isFormattable(children) ? (
    <Markdown link={OutsideLink} className={className}>
      {children}
    </Markdown>
  ) : (
    <p className={cn("text-sm leading-relaxed wrap-anywhere whitespace-pre-wrap", className)}>{children}</p>
  );
