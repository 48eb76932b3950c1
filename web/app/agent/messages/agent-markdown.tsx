import { Markdown } from "@velto/ui/components/markdown";
import { guardedLink } from "@/components/markdown/guarded-link";

/** Pages of the web and of this program; everything else stays text. */
const AgentLink = guardedLink((href) => /^(?:https?:\/\/|mailto:|\/(?!\/))/i.test(href));

export const AgentMarkdown = ({ text, isStreaming }: { text: string; isStreaming: boolean }) => (
  <Markdown isStreaming={isStreaming} link={AgentLink}>
    {text}
  </Markdown>
);
