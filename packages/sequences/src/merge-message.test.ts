import { expect, test } from "vitest";
import { mergeMessage } from "./merge-message";

const bold = { marks: [{ type: "bold" }] };
const tag = { type: "templateTag", attrs: { id: "borrower.firstName" } };
const text = (text: string, more = {}) => ({ type: "text", ...more, text });
const body = (...paragraphs: object[][]) =>
  JSON.stringify({ type: "doc", content: paragraphs.map((content) => ({ type: "paragraph", content })) });

const passage = (prompt: string) => ({
  type: "generation",
  attrs: { id: "a", fallback: "", prompt: JSON.parse(body([text(prompt)])) as object },
});

test.each<[string, string, string, string, string]>([
  ["words at both ends", body([text("Hi Ada")]), body([text("Ada, call me")]), body([text("Ada")]), "Hi Ada, call me"],
  ["letters at one place", body([text("ab")]), body([text("ac")]), body([text("a")]), "abc"],
  [
    "a new line and bold words",
    body([text("Hi "), tag], [text("Rates fell.")]),
    body([text("Hi "), tag, text(" and "), text("Leo", bold)]),
    body([text("Hi "), tag]),
    "",
  ],
  ["the same words", body([text("Rates rose")]), body([text("Rates sank")]), body([text("Rates fell")]), "Rates sank"],
])("two people write %s", (_what, stored, next, seen, expected) => {
  const merged = mergeMessage(stored, next, seen);
  const both = body([text("Hi "), tag, text(" and "), text("Leo", bold)], [text("Rates fell.")]);
  expect(merged).toBe(expected ? body([text(expected)]) : both);
});

test("two people write into the instructions of one passage", () => {
  const [stored, next, seen] = ["Name a new rate", "Name a rate, kindly", "Name a rate"].map((prompt) =>
    body([text("Hi "), passage(prompt)]),
  );
  expect(JSON.parse(mergeMessage(stored!, next!, seen!))).toEqual(
    JSON.parse(body([text("Hi "), passage("Name a new rate, kindly")])),
  );
});
