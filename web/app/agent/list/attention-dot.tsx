import type { ChatDoc } from "../chat/chat-context";

const WORDS = { waiting: "Waits for your answer", answered: "New answer" };

/** On a chat whose agent has something to say to its member. */
export function AttentionDot({ attention }: Pick<ChatDoc, "attention">) {
  if (!attention) return null;
  const label = WORDS[attention];
  return <span role="img" aria-label={label} title={label} className="bg-app-blue size-1.5 shrink-0 rounded-full" />;
}
