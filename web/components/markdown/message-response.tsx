import { Markdown } from "@velto/ui/components/markdown";
import { cn } from "@velto/ui/lib/parts/cn";
import { isFormattable } from "@velto/ui/lib/text/formattable";
import { guardedLink } from "./guarded-link";

interface MessageResponseProps {
  /** Markdown by any author. */
  children: string;
  className?: string;
}

/** Texts by strangers: links open outside the program. */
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
