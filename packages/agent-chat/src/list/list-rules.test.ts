/*
 * Pins the wording and grouping rules of `message-activity` and `tool-format` with plain data,
 * without rendering a component. Small helpers build the parts, and the expected strings are the
 * exact ones a reader sees. The date test replaces the clock, which the hook after each test
 * restores.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { AgentChatPart, AgentToolPart } from "../messages";
import type { AgentChatCapabilities, ToolActionDefinition } from "./capabilities";
import {
  buildAssistantMessageSections,
  formatConversationDate,
  formatDuration,
  getActivityGroupState,
  getStreamingReasoningIndicator,
  getThinkingIndicatorText,
  summarizeToolActivity,
} from "./message-activity";
import {
  describeToolAction,
  formatPayload,
  getToolGroupStatus,
  hasToolDetails,
  normalizeToolName,
  summarizeToolGroup,
} from "./tool-format";

/**
 * The call id equals the tool name, so two calls of one tool share an id here. The functions
 * tested below group by name or position and don't depend on it.
 */
const tool = (toolName: string, input: object = {}, state: AgentToolPart["state"] = "output-available") =>
  ({ type: "dynamic-tool", toolCallId: toolName, toolName, state, input }) satisfies AgentToolPart;

// The rows cover tense, cutting and naming. A running `connection_search` reads "Searching", while
// `grep` keeps "Searched" in the same state. A pattern of 100 characters is cut to 71 and three
// dots, and a deep path keeps its last two segments. In the last row the name in `toolMetadata`
// beats the tool name "x".
test.each<[AgentToolPart, string]>([
  [tool("connection_search", { query: "*" }), "Searched connections"],
  [tool("connection_search", { query: "*" }, "input-available"), "Searching connections"],
  [tool("connection_crm_search", { connection: "*" }), "Searched Crm"],
  [tool("connection_search_tools", { connection: "mcp.acme-crm.com/app" }), "Searched Acme Crm"],
  [tool("grep", { pattern: "x".repeat(100) }, "input-available"), `Searched ${"x".repeat(71)}...`],
  [tool("read_file", { path: "/a/b/c/d.txt" }), "Read .../c/d.txt"],
  [tool("edit", { filename: "a/b" }), "Changed a/b"],
  [tool("web___fetch"), "Fetched web fetch"],
  [tool("bash", { cmd: "ls\n -l" }), "ls -l"],
  [tool("todo"), "Used todo"],
  [{ ...tool("x", { q: "y" }), toolMetadata: { ryn: { name: "web_search" } } }, "Searched y"],
])("a call in one line: $1", (part, text) => expect(describeToolAction(part)).toBe(text));

// `grep` and `web_search` fall under the same wording, which makes "2 things". One error outweighs
// a running call; without the failed part the group counts as running.
test("several calls in one line, with the worst of their states", () => {
  const parts = [tool("grep"), tool("bash", {}, "input-available"), tool("web_search", {}, "output-error")];
  expect(summarizeToolGroup(parts, "error")).toBe("Searched 2 things, Ran 1 action");
  expect([getToolGroupStatus(parts), getToolGroupStatus(parts.slice(0, 2))]).toEqual(["error", "running"]);
  expect(normalizeToolName("Connection__CRM-Search")).toBe("connection crm search");
});

// A missing input leaves nothing to open, but an error text alone is enough.
test("only what there is can be opened, and not all of it at once", () => {
  expect(hasToolDetails(tool("connection_search", { query: "a" }))).toBe(false);
  expect(hasToolDetails({ ...tool("todo"), input: undefined })).toBe(false);
  expect(hasToolDetails({ ...tool("todo"), input: undefined, state: "output-error", errorText: "No" })).toBe(true);
  expect(formatPayload("a".repeat(5000))).toBe(`${"a".repeat(4000)}\n...`);
});

/**
 * Singular and plural differ in words, so a wrong count shows up in the expected text.
 */
const definition: ToolActionDefinition = {
  active: { singular: "Reading a loan", plural: "Reading loans" },
  completed: { singular: "Read a loan", plural: "Read loans" },
  icon: () => null,
};
/**
 * Keyed by the bare tool name, which is what `resolveToolAction` looks up.
 */
const capabilities: AgentChatCapabilities = { toolActions: new Map([["get_loan", definition]]) };
const text = (words: string): AgentChatPart => ({ type: "text", text: words });

test("the work of a turn, in sections and in words", () => {
  const parts = [
    tool("get_loan"),
    { type: "step-start" } as const,
    tool("get_loan"),
    text("Hm"),
    tool("get_loan", {}, "input-available"),
    text("Done"),
  ];
  // Index 5 is "Done", which is left out. The calls at 0 and 2 form one group because the step
  // marker between them doesn't split it, "Hm" follows as text, and the call at 4 makes the last
  // group.
  const [work, hm, more, ...others] = buildAssistantMessageSections(parts, 5);
  expect([work?.kind, hm?.kind, more?.kind, others]).toEqual(["activity", "text", "activity", []]);
  const first = work?.kind === "activity" ? work.parts : [];
  // Two finished calls of one tool collapse into a single plural item.
  expect(summarizeToolActivity(first, capabilities).items.map((item) => item.text)).toEqual(["Read loans"]);
  expect(getActivityGroupState(first, capabilities).isStreaming).toBe(false);
  // Cut after the running call, the parts end in an activity the capabilities can name. The next
  // line has no definition for it and the one after ends in text, so both fall back to "Thinking".
  expect(getThinkingIndicatorText(parts.slice(0, 5), capabilities)).toBe("Reading a loan");
  expect(getThinkingIndicatorText(parts.slice(0, 5))).toBe("Thinking");
  expect(getThinkingIndicatorText(parts, capabilities)).toBe("Thinking");
});

test("only the newest thought leads in", () => {
  const thought = (words: string) => ({ type: "reasoning", text: words, state: "streaming" }) as const;
  const leadIn = (...parts: AgentChatPart[]) => getStreamingReasoningIndicator({ id: "a", role: "assistant", parts });
  expect(leadIn(thought(" **Checking the rate sheet** for him"))).toEqual({ text: "Checking the rate sheet" });
  // The first thought has a bold lead-in, but the second is newer and has none, so there is no
  // fallback to the older one.
  expect(leadIn(thought("**Checking**"), thought("Then"))).toBeUndefined();
});

afterEach(() => void vi.useRealTimers());

test("times are told from today", () => {
  // A Wednesday noon in local time, as are the dates below, so the result doesn't depend on the
  // machine's time zone. Monday the 5th lies in the week that began on Sunday the 4th, and Friday
  // the 2nd before it, hence "1/2".
  vi.useFakeTimers({ now: new Date(2026, 0, 7, 12) });
  const dates = [
    new Date(2026, 0, 7, 9, 7),
    new Date(2026, 0, 6, 15, 5),
    new Date(2026, 0, 5, 15, 5),
    new Date(2026, 0, 2, 0, 5),
  ];
  expect(dates.map(formatConversationDate)).toEqual(["9:07am", "Yesterday 3:05pm", "monday 3:05pm", "1/2 12:05am"]);
  // 3725 seconds are 1 hour, 2 minutes and 5 seconds. In 3600 the zero minutes are dropped, but
  // the zero seconds stay.
  const lengths = [3725, 3600, 45].map((seconds) => formatDuration({ startedAt: 0, completedAt: seconds * 1000 }));
  expect(lengths).toEqual(["1h 2m 5s", "1h 0s", "45s"]);
});
