import { expect, test } from "vitest";
import { decideReply, type KnownRun } from "./decide-reply";
import type { Meaning } from "./read-reply";

const EVERYDAY: Meaning = { refuses: [], wants: [], writer: "unclear", answeredBy: "assistant" };
const FOR_OFFICER: Meaning = { ...EVERYDAY, answeredBy: "officer" };
const FROM_PROGRAM: Meaning = { ...EVERYDAY, answeredBy: "nobody" };
const TEXT_WORKS: Meaning = { ...FROM_PROGRAM, refuses: ["calls"], wants: ["texts"] };
const NEVER_AGAIN: Meaning = { ...FOR_OFFICER, refuses: ["automatic", "texts"] };
const WRONG_NUMBER: Meaning = { ...FROM_PROGRAM, refuses: ["texts", "calls"], writer: "stranger" };

interface Run extends KnownRun {
  name: string;
}
const run = (name: string, reaches: Run["reaches"] = "yes", loanId = name): Run => ({ name, reaches, loanId });
const [A, B, ENDED] = [run("A"), run("B"), run("ended", "no")];
const asked = (of: Run, more = {}) => ({ run: of, isForAgent: false, isDone: false, ...more });

test.each<[string, Meaning, Parameters<typeof decideReply<Run>>[1], string[]]>([
  ["an everyday answer", EVERYDAY, { running: [A, B], answered: asked(A, { isForAgent: true }) }, ["agent A"]],
  ["a second one, or one to the officer", EVERYDAY, { running: [A, B], answered: asked(A) }, ["hold A"]],
  ["one after the officer has seen to it", EVERYDAY, { running: [A], answered: asked(A, { isDone: true }) }, []],
  ["an everyday text without a sequence", EVERYDAY, { running: [] }, []],
  ["news for the officer", FOR_OFFICER, { running: [A, B], answered: asked(A) }, ["hold A", "hold B"]],
  [
    "news, where the agent might answer",
    FOR_OFFICER,
    { running: [A], answered: asked(A, { isForAgent: true }) },
    ["hold A"],
  ],
  ["news without a sequence", FOR_OFFICER, { running: [] }, ["task"]],
  ["news after the last step", FOR_OFFICER, { running: [], answered: asked(ENDED) }, ["task ended"]],
  ["an out-of-office reply", FROM_PROGRAM, { running: [A], answered: asked(A) }, []],
  ["a better way, and nothing else", TEXT_WORKS, { running: [A], answered: asked(A) }, ["task A"]],
  ["a better way without a sequence", TEXT_WORKS, { running: [] }, []],
  [
    "a better way, and a death",
    { ...TEXT_WORKS, answeredBy: "officer" },
    { running: [A], answered: asked(A) },
    ["hold A"],
  ],
  ["a better way, and a question", { ...TEXT_WORKS, answeredBy: "officer" }, { running: [] }, ["task"]],
  ["no calls, where only calls are left", TEXT_WORKS, { running: [run("C", "no")] }, ["end C", "task C"]],
  [
    "a full refusal",
    NEVER_AGAIN,
    { running: [run("C", "no", "1"), run("D", "no", "1")], answered: asked(run("D", "no", "1")) },
    ["end C", "end D", "task D"],
  ],
  ["a full refusal without a sequence", NEVER_AGAIN, { running: [] }, ["task"]],
  ["a wrong number, where letters go on", WRONG_NUMBER, { running: [A] }, ["task A"]],
  ["a wrong number, where only texts are left", WRONG_NUMBER, { running: [run("C", "corrected")] }, ["hold C"]],
  ["a stranger who looks for a loan", { ...WRONG_NUMBER, answeredBy: "officer" }, { running: [] }, ["task"]],
])("what follows from %s", (_name, meaning, talk, follows) => {
  const told = decideReply(meaning, talk).map(({ kind, run: of }) => [kind, of?.name].filter(Boolean).join(" "));
  expect(told).toEqual(follows);
});
