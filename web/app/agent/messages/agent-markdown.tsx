import { Markdown } from "@velto/ui/components/markdown";
import type { ReactNode } from "react";
import { Link } from "@/lib/navigation/link";

/** Pages of the web and of this program; everything else stays text. */
const isSafe = (href: string) => /^(?:https?:\/\/|mailto:|\/(?!\/))/i.test(href);

const AgentLink = ({ href, children }: { href: string; children?: ReactNode }) =>
  isSafe(href) ? (
    <Link href={href} prefetch={false} className="underline underline-offset-2">
      {children}
    </Link>
  ) : (
    <span>{children}</span>
  );

export const AgentMarkdown = ({ text, isStreaming }: { text: string; isStreaming: boolean }) => (
  <Markdown isStreaming={isStreaming} link={AgentLink}>
    {text}
  </Markdown>
);
