import { Markdown } from "@velto/ui/components/markdown";
import { guardedLink } from "./guarded-link";
import type { MessageResponseProps } from "./message-response";

/** Strangers write these texts: links leave the program by its own way. */
const OutsideLink = guardedLink((href) => /^(https?:|mailto:)/i.test(href));

export const RenderedMarkdown = ({ children, className }: MessageResponseProps) => (
  <Markdown link={OutsideLink} className={className}>
    {children}
  </Markdown>
);
