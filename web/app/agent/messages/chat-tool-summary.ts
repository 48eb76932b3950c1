import type { AgentToolPart } from "@velto/agent-chat/messages";
import { type ChatToolStatus, getChatToolPresentation, type ToolCategory } from "./chat-tool-presentation";

interface Activity {
  nouns: readonly [one: string, several: string];
  verbs: readonly [base: string, running: string, done: string];
}

/** In the order in which a summary names them. */
export const ACTIVITY_COPY: Readonly<Record<ToolCategory, Activity>> = {
  agents: { nouns: ["a task", "tasks"], verbs: ["delegate", "delegating", "delegated"] },
  commands: { nouns: ["a command", "commands"], verbs: ["run", "running", "ran"] },
  edits: { nouns: ["a file", "files"], verbs: ["write", "writing", "wrote"] },
  files: { nouns: ["a file", "files"], verbs: ["read", "reading", "read"] },
  findings: { nouns: ["findings", "findings"], verbs: ["review", "reviewing", "reviewed"] },
  loans: { nouns: ["a loan", "loans"], verbs: ["work on", "working on", "worked on"] },
  pages: { nouns: ["a page", "pages"], verbs: ["fetch", "fetching", "fetched"] },
  plans: { nouns: ["the plan", "the plan"], verbs: ["update", "updating", "updated"] },
  questions: { nouns: ["a question", "questions"], verbs: ["ask", "asking", "asked"] },
  rates: { nouns: ["a rate", "rates"], verbs: ["review", "reviewing", "reviewed"] },
  searches: { nouns: ["a search", "searches"], verbs: ["run", "running", "ran"] },
  skills: { nouns: ["a skill", "skills"], verbs: ["load", "loading", "loaded"] },
  tools: { nouns: ["a tool", "tools"], verbs: ["use", "using", "used"] },
};

/** Several tool calls in one line. */
export function buildTriggerText(parts: readonly AgentToolPart[]): string {
  const calls = parts.map(getChatToolPresentation);
  if (calls.length === 1) return calls[0]!.label;
  const phrases = Object.entries(ACTIVITY_COPY).flatMap(([category, { nouns, verbs }]) => {
    const counts = new Map<ChatToolStatus, number>();
    for (const call of calls)
      if (call.category === category) counts.set(call.status, (counts.get(call.status) ?? 0) + 1);
    return [...counts].map(([status, count]) => `${verbFor(status, verbs)} ${count === 1 ? nouns[0] : nouns[1]}`);
  });
  const text = phrases.join(", ");
  return text.charAt(0).toUpperCase() + text.slice(1);
}

function verbFor(status: ChatToolStatus, [base, running, done]: Activity["verbs"]): string {
  switch (status) {
    case "completed":
      return done;
    case "failed":
      return `failed to ${base}`;
    case "denied":
      return `denied permission to ${base}`;
    case "approval":
      return `awaiting approval to ${base}`;
    case "running":
      return running;
    default:
      return status satisfies never;
  }
}
