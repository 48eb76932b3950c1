import type { AgentChatPart } from "@velto/agent-chat/messages";
import { expect, test } from "vitest";
import { groupMessageParts } from "./message-groups";
import { formatElapsedTime, getTurnTimestamps } from "./turn-times";

const tool = (toolCallId: string): AgentChatPart => ({
  type: "dynamic-tool",
  toolCallId,
  toolName: "todo",
  state: "output-available",
});
const text = (words: string): AgentChatPart => ({ type: "text", text: words });

test.each<[string, AgentChatPart[], boolean, string[]]>([
  ["tools that still run", [tool("a"), tool("b")], false, []],
  ["tools before words", [tool("a"), { type: "step-start" }, text(" "), tool("b"), text("So")], false, ["a b", "So"]],
  ["an answer", [tool("a"), text("Hm"), tool("b"), text("Done")], true, ["a", "Hm", "b"]],
  ["an answer that ends with a tool", [text("Hm"), tool("a")], false, ["Hm"]],
])("the work of %s", (_, parts, isEnded, expected) => {
  const groups = groupMessageParts(parts, isEnded);
  const shown = groups.map((group) =>
    group.kind === "text" ? group.part.text : group.parts.map(({ toolCallId }) => toolCallId).join(" "),
  );
  expect(shown).toEqual(expected);
});

const at = (second: number) => new Date(Date.UTC(2026, 0, 5, 10, 0, second)).toISOString();

test.each([
  [{ startedAt: at(0), hasEnded: false }, "Working for 0m 7s"],
  [{ startedAt: at(20), hasEnded: false }, "Working for 0m 0s"],
  [{ startedAt: at(0), endedAt: at(4500), hasEnded: true }, "Worked for 75m 0s"],
  [{ startedAt: at(0), hasEnded: true }, "Worked"],
  [{ hasEnded: false }, "Working"],
])("%o reads %s", (times, expected) => {
  expect(formatElapsedTime({ ...times, now: Date.parse(at(7)) })).toBe(expected);
});

test("a turn lasts until it ends, however it does", () => {
  const event = (type: "turn.started" | "turn.cancelled", second: number) => ({
    type,
    index: 0,
    data: { turnId: "t" },
    meta: { at: at(second) },
  });
  expect(getTurnTimestamps([event("turn.started", 1), event("turn.cancelled", 3)]).get("t")).toEqual({
    startedAt: at(1),
    endedAt: at(3),
  });
});
