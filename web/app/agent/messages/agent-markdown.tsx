import { Markdown } from "@velto/ui/components/markdown";
import type { ReactNode } from "react";
import { guardedLink } from "@/components/markdown/guarded-link";

/** Pages of the web and of this program; everything else stays text. */
const SafeLink = guardedLink((href) => /^(?:https?:\/\/|mailto:|\/(?!\/))/i.test(href));

/**
 * What a borrower has written may talk a model into a link that looks like a loan's and carries what it knows away. So a
 * link to the web says where it leads.
 */
function AgentLink({ href, children }: { href: string; children?: ReactNode }) {
  const host = /^https?:/i.test(href) && URL.canParse(href) ? new URL(href).host : "";
  const isNamed = typeof children === "string" && children.includes(host);
  return (
    <>
      <SafeLink href={href}>{children}</SafeLink>
      {host && !isNamed && <span className="text-muted-foreground"> ({host})</span>}
    </>
  );
}

export const AgentMarkdown = ({ text, isStreaming }: { text: string; isStreaming: boolean }) => (
  <Markdown isStreaming={isStreaming} link={AgentLink}>
    {text}
  </Markdown>
);
