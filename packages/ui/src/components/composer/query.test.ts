import { expect, test } from "vitest";
import { getComposerQuery } from "./query";

/** The caret is a bar. */
function queryIn(marked: string) {
  const caret = marked.indexOf("|");
  const query = getComposerQuery(marked.replace("|", ""), caret, ["@", "/"]);
  return query && [query.character, query.start, query.end, query.text];
}

test.each([
  ["Hello @jo|", ["@", 6, 9, "jo"]],
  ["@jo|hn, hi", ["@", 0, 5, "john"]],
  ["@john smith|", ["@", 0, 11, "john smith"]],
  ["@jo\u00a0\u00a0hn|", ["@", 0, 7, "jo hn"]],
  ["@O’Neil-Śmith 2.|", ["@", 0, 16, "O’Neil-Śmith 2."]],
  ["@|", ["@", 0, 1, ""]],
  ["@a /b|", ["/", 3, 5, "b"]],
  ["one\n@t|", ["@", 4, 6, "t"]],
  ["@ |", undefined],
  ["a@b|", undefined],
  ["@john,|", undefined],
  ["@jo\nhn|", undefined],
  // The address ends the name that was being typed.
  ["@jo me@x|", undefined],
  ["|@jo", undefined],
])("%j", (marked, expected) => expect(queryIn(marked)).toEqual(expected));
