import { dynamic } from "@/lib/navigation/dynamic";

export interface MessageResponseProps {
  /** Markdown, from whomever. */
  children: string;
  className?: string;
}

/** Formatted text from messages, imports and the agent. Its renderer is large and comes with the first text. */
export const MessageResponse = dynamic<MessageResponseProps>(() =>
  import("./rendered-markdown").then((module) => module.RenderedMarkdown),
);
