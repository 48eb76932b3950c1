import type { AgentToolPart } from "@velto/agent-chat/messages";
import { expect, test } from "vitest";
import { getChatToolPresentation } from "./chat-tool-presentation";
import { buildTriggerText } from "./chat-tool-summary";

const tool = (toolName: string, input: unknown = {}, rest: Partial<AgentToolPart> = {}): AgentToolPart => ({
  type: "dynamic-tool",
  toolCallId: "c",
  toolName,
  state: "input-available",
  input,
  ...rest,
});
const done: Partial<AgentToolPart> = { state: "output-available" };
const loan = { loanKey: "ABC-007" };

test.each<[AgentToolPart, string]>([
  [tool("get_loan", loan), "Reading loan ABC-007"],
  [tool("get_loan", loan, done), "Read loan ABC-007"],
  [
    tool("update_loan", loan, { ...done, output: { changed: ["Stage: Closing → Processing"] } }),
    "Updated loan ABC-007: Stage: Closing → Processing",
  ],
  [tool("get_loan", loan, { ...done, partial: true }), "Reading loan ABC-007"],
  [tool("get_loan", loan, { state: "output-error" }), "Failed to read loan ABC-007"],
  [tool("get_loan", loan, { state: "output-denied" }), "Denied: read loan ABC-007"],
  [tool("get_loan", loan, { state: "approval-responded" }), "Awaiting approval to read loan ABC-007"],
  [tool("x", { skill: "a" }, { toolMetadata: { ryn: { name: "ryn:load-skill" } } }), "Loading skill a"],
  [tool("todo", [], { toolMetadata: { ryn: { name: "unknown" } } }), "Updating the plan"],
  [tool("search_loans", { query: "a" }, { state: "input-streaming", inputText: '{"qu' }), "Searching loans for a"],
  [tool("search_loans", {}, { state: "input-streaming", inputText: '{"query":"smith"}' }), "Searching loans for smith"],
  [tool("glob", { path: "docs", pattern: "*.md" }), "Listing files in docs (*.md)"],
  [tool("glob", { pattern: "**/*" }), "Listing files in ."],
  [tool("grep", { pattern: "rate", path: "notes" }), "Searching for rate in notes"],
  [tool("grep", { path: "notes" }), "Searching for in notes"],
  [tool("sleep", { seconds: 0 }, done), "Waited 0s"],
  [tool("agent", { description: " ", task: "a\n\tb" }), "Delegating a b"],
  [tool("bash", { command: "ls" }, { ...done, output: { exitCode: 2 } }), "Failed to run ls"],
  [tool("bash", { command: "ls" }, { ...done, output: { status: "running" } }), "Running ls"],
  [tool("send-email_now", { name: "x" }), "Using send email now x"],
  [tool("constructor"), "Using constructor"],
  [tool("web_search"), "Searching the web..."],
  [tool("web_search", { action: { queries: ["", "jumbo  limits"] } }), "Searching for jumbo limits"],
  [tool("web_search", { query: "b" }, { ...done, partial: true, output: { objective: "a" } }), "Searching for a"],
  [tool("web_search", { query: "b" }, done), "Searched the web"],
  [tool("web_search", {}, { state: "output-error" }), "Search failed"],
])("a call says what it does: $1", (part, label) => expect(getChatToolPresentation(part).label).toBe(label));

test.each([
  [[tool("get_loan", loan, done), tool("update_loan", loan, done), tool("bash")], "Running a command, worked on loans"],
  [
    [tool("read_file", {}, { state: "output-error" }), tool("read_file", {}, done)],
    "Failed to read a file, read a file",
  ],
  [[tool("todo", {}, done), tool("todo", {}, done)], "Updated the plan"],
  [[tool("get_loan", loan)], "Reading loan ABC-007"],
])("several calls in one line: %$", (parts, text) => expect(buildTriggerText(parts)).toBe(text));
