import { expect, test } from "vitest";
import { holdRow, keepHeldRow } from "./held-row";

const order = (before: string, pointed: string, after: string, isAtTop: boolean) =>
  keepHeldRow(after.split(""), String, holdRow(before.split(""), before.indexOf(pointed), isAtTop)).join("");

test.each([
  ["others come above at the top", "abcd", "c", "xyabcd", true, "xycabd"],
  ["it would go to the top itself", "abcd", "c", "cabd", true, "abcd"],
  ["most others are gone", "abcd", "d", "da", true, "ad"],
  ["others come above, further down", "abcd", "c", "xyabcd", false, "xyabcd"],
  ["it would go to the top from further down", "abcd", "c", "cxabd", false, "xabcd"],
  ["the one above it goes to the top", "abcd", "c", "bacd", false, "bacd"],
  ["it is gone", "abcd", "c", "abd", true, "abd"],
])("the row under the pointer stays when %s", (_, before, pointed, after, isAtTop, expected) => {
  expect(order(before, pointed, after, isAtTop)).toBe(expected);
});
