import type { AgentChatEvent, AgentHappening } from "./events";

export const eventId = (sessionId: string, index: number): string => `${sessionId}:${index}`;

/** Where an event stands, read from its id. A chat can outlive its session and continue in another. */
export function placeOf({ meta }: Pick<AgentChatEvent, "meta">): { sessionId: string; index: number } | undefined {
  const [, sessionId, index] = /^(.+):(\d+)$/.exec(meta.id ?? "") ?? [];
  return sessionId ? { sessionId, index: Number(index) } : undefined;
}

/** The longest text that is joined: longer ones would be stored again and again while they grow. */
const LONGEST_JOINED = 8000;

/** Two pieces of one text as one, at the place of the second; nothing when they don't belong together. */
export function joinPieces<Event extends AgentHappening>(last: Event, next: Event): Event | undefined {
  const isText = last.type === "text.delta" && next.type === "text.delta";
  if (!isText && !(last.type === "reasoning.delta" && next.type === "reasoning.delta")) return undefined;
  const { messageId, partIndex, text } = last.data;
  if (messageId !== next.data.messageId || partIndex !== next.data.partIndex) return undefined;
  if (text.length + next.data.text.length > LONGEST_JOINED) return undefined;
  return { ...next, data: { ...next.data, text: text + next.data.text } };
}
