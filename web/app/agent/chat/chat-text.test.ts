import { expect, test } from "vitest";
import { chatComposerText, chatComposerValue, chatDisplayText, chatEditorContent } from "./chat-text";

const JANE = "[ABC-007 Jane Roe](/loans/ABC-007)";
const loan = (id: string, label: string) => ({ type: "mention", kind: "loan", trigger: "@", id, label }) as const;

test.each([
  ["a loan", `Call ${JANE} today`, "Call ABC-007 Jane Roe today"],
  ["two loans and lines", `${JANE} and\n\n[K-1](/loans/K-1)`, "ABC-007 Jane Roe and\n\nK-1"],
  [
    "no link at all",
    "[A](/loans/a.b) [A](/loan/K-1) [a]b](/loans/K-1",
    "[A](/loans/a.b) [A](/loan/K-1) [a]b](/loans/K-1",
  ],
])("text with %s comes back from the composer as it was", (_, text, shown) => {
  expect(chatComposerText(chatComposerValue(text))).toBe(text);
  expect(chatDisplayText(text)).toBe(shown);
});

test("tokens become words, and only loans become links", () => {
  const member = { type: "mention", kind: "member", trigger: "@", id: "m", label: "Jane Doe" } as const;
  const value = [loan("ABC-007", "ABC-007"), { type: "text", text: " " } as const, member];
  expect(chatComposerText(value)).toBe("[ABC-007](/loans/ABC-007) @Jane Doe");
  expect(chatComposerText(chatComposerValue("[Jane Roe](/loans/ABC-007)"))).toBe("[ABC-007 Jane Roe](/loans/ABC-007)");
});

test("a name can't lead to another loan", () => {
  const text = chatComposerText([loan("ABC-007", "X](/loans/OTHER-1)\n[Y")]);
  const { content } = chatEditorContent(text);
  expect(content).toHaveLength(1);
  expect(content![0]!.content!.map(({ attrs }) => attrs?.id as string)).toEqual(["ABC-007"]);
});
