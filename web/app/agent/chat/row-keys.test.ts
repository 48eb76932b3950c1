import type { AgentChatMessage } from "@velto/agent-chat/messages";
import { expect, test } from "vitest";
import { followRows, type RowKeys, rowsOf } from "./row-keys";

const message = (id: string, role: AgentChatMessage["role"], text = "Hi", isSent = true): AgentChatMessage => ({
  id,
  role,
  parts: [{ type: "text", text }],
  ...(!isSent && { metadata: { optimistic: true, status: "submitted" } }),
});
const none: RowKeys = { messages: [], keys: new Map() };
const keysOf = (rows: RowKeys) => rowsOf(rows).map(({ key }) => key);

test("a message and its reply keep their rows when the agent confirms them", () => {
  const sent = followRows(none, [message("a", "user", "Hi", false), message("b", "user", "Hi", false)]);
  expect(keysOf(sent)).toEqual(["a", "b", "reply:b"]);
  const confirmed = followRows(sent, [message("1", "user"), message("2", "user"), message("t", "assistant", "Yes")]);
  expect(keysOf(confirmed)).toEqual(["a", "b", "reply:b"]);
  expect(keysOf(followRows(confirmed, [...confirmed.messages, message("3", "user")]))).toEqual([
    "a",
    "b",
    "reply:b",
    "3",
    "reply:3",
  ]);
});
