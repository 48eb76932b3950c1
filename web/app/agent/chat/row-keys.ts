import { type AgentChatMessage, messageText } from "@velto/agent-chat/messages";

export interface RowKeys {
  messages: readonly AgentChatMessage[];
  keys: ReadonlyMap<string, string>;
}

/**
 * A message gets another id when the agent confirms it. It keeps its key, and the reply below it too, so that nothing is
 * drawn anew.
 */
export function followRows(previous: RowKeys, messages: readonly AgentChatMessage[]): RowKeys {
  const ids = new Set(messages.map(({ id }) => id));
  const replaced = previous.messages
    .filter(({ id, metadata }) => metadata?.optimistic && metadata.status === "submitted" && !ids.has(id))
    .map((message) => ({ key: previous.keys.get(message.id) ?? message.id, text: messageText(message) }));
  const keys = new Map<string, string>();
  for (const message of messages.toReversed()) {
    const { id, role, metadata } = message;
    const isConfirmed = role === "user" && !metadata?.optimistic && !previous.keys.has(id);
    const place = isConfirmed ? replaced.findLastIndex(({ text }) => text === messageText(message)) : -1;
    const [inherited] = place < 0 ? [] : replaced.splice(place, 1);
    keys.set(id, previous.keys.get(id) ?? inherited?.key ?? id);
  }
  return { messages, keys };
}

export interface Row {
  key: string;
  /** None for a reply that hasn't begun. */
  message: AgentChatMessage | undefined;
}

export function rowsOf({ messages, keys }: RowKeys): Row[] {
  const keyOf = ({ id }: AgentChatMessage) => keys.get(id) ?? id;
  const rows = messages.map((message, index): Row => {
    const before = messages[index - 1];
    const isReply = message.role === "assistant" && before?.role === "user";
    return { message, key: isReply ? `reply:${keyOf(before)}` : keyOf(message) };
  });
  const last = messages.at(-1);
  return last?.role === "user" ? [...rows, { key: `reply:${keyOf(last)}`, message: undefined }] : rows;
}
