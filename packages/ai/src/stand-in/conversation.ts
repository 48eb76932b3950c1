import type { ModelMessage } from "../model";
import { splitSetting } from "../message-setting";

export interface Result {
  name: string;
  output: Record<string, unknown>;
  error?: string;
}

/** The member's last message, and what tools have found since. */
export interface Turn {
  text: string;
  /** The loan that the member names, or the one that was talked about before. */
  loanKey: string | undefined;
  namesLoan: boolean;
  results: Result[];
  /** As in 2026-12-31. */
  today: string;
}

/** Asked on the loan's own page. */
const MEANS_OPEN = /\b(?:this loan|here|left)\b/i;
const LOAN_LINK = /\[[^\]\n]+\]\(\/loans\/([\w-]+)\)/g;
const LOAN_KEY = /\b[A-Z][A-Z\d]*-\d{1,6}\b/g;

const keysIn = (text: string): string[] => text.match(LOAN_KEY) ?? [];

export function turnOf(messages: ModelMessage[], instructions = ""): Turn {
  const start = messages.findLastIndex(({ role }) => role === "user");
  const last = messages[start];
  // Leaves out the open loan, whose borrower's name isn't one of the member's words.
  const said = splitSetting(last?.role === "user" ? last.text : "");
  const text = said.text.replace(LOAN_LINK, "$1");
  const named = keysIn(text)[0] ?? (MEANS_OPEN.test(text) ? said.openLoan : undefined);
  const before = messages.slice(0, Math.max(start, 0)).flatMap((message) => keysIn(JSON.stringify(message)));
  return {
    text,
    today: /\d{4}-\d{2}-\d{2}/.exec(instructions)?.[0] ?? "",
    loanKey: named ?? said.openLoan ?? before.at(-1),
    namesLoan: named !== undefined,
    results: messages.slice(start + 1).flatMap((message) => (message.role === "tool" ? [resultOf(message)] : [])),
  };
}

function resultOf({ name, output }: Extract<ModelMessage, { role: "tool" }>): Result {
  const read = JSON.parse(output) as Record<string, unknown>;
  return typeof read.error === "string" ? { name, output: {}, error: read.error } : { name, output: read };
}

/** What is worth keeping of a long conversation. */
export function recap(transcript: string): string {
  const asked = [...transcript.matchAll(/^Member: (.{1,300})/gm)].map(([, words]) => words);
  // The loan that was talked about last stands last.
  const loans = [...new Set(keysIn(transcript).toReversed())].toReversed();
  return [`The member asked: ${asked.slice(-10).join(" | ")}`, loans.length > 0 && `Loans: ${loans.join(", ")}`]
    .filter(Boolean)
    .join("\n");
}
