import { Markdown } from "@velto/ui/components/markdown";
import type { ReactNode } from "react";
import { Link } from "@/lib/navigation/link";
import type { MessageResponseProps } from "./message-response";

const isSafe = (href: string) => /^(https?:|mailto:)/i.test(href);

/** Strangers write these texts: links leave the program by its own way. */
const OutsideLink = ({ href, children }: { href: string; children?: ReactNode }) =>
  isSafe(href) ? (
    <Link href={href} prefetch={false} className="underline underline-offset-2">
      {children}
    </Link>
  ) : (
    <span>{children}</span>
  );

export const RenderedMarkdown = ({ children, className }: MessageResponseProps) => (
  <Markdown link={OutsideLink} className={className}>
    {children}
  </Markdown>
);
