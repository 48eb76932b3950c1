import { expect, test } from "vitest";
import {
  chooseSuggestion,
  deleteWithSkills,
  getActiveFragment,
  getSkillTokens,
  keepOutOfSkills,
  matchesQuery,
  type TokenSuggestion,
} from "./token-text";

const SKILLS = [{ name: "rate-watch" }, { name: "recap" }];

/** The caret or selection stands between bars. */
function read(marked: string) {
  const start = marked.indexOf("|");
  const end = marked.lastIndexOf("|");
  return { text: marked.replaceAll("|", ""), start, end: end > start ? end - 1 : start };
}

test.each([
  ["see @fi|", { start: 4, end: 7, query: "fi", trigger: "@" }],
  ["|/recap now", { start: 0, end: 6, query: "", trigger: "/" }],
  ["/re|cap now", { start: 0, end: 6, query: "re", trigger: "/" }],
  ["me@example.com|", undefined],
  ["@fi |", undefined],
])("the word around the caret in %j", (marked, expected) => {
  const { text, start } = read(marked);
  expect(getActiveFragment(text, start)).toEqual(expected);
});

test("only whole words with a skill's exact name are skills", () => {
  const found = getSkillTokens("/recap /Recap a/recap\n/rate-watch /recaps /recap", SKILLS);
  expect(found.map(({ start, end }) => [start, end])).toEqual([
    [0, 6],
    [22, 33],
    [42, 48],
  ]);
});

test.each([
  ["a /r|ecap b", "a |/recap b"],
  ["a /re|cap b", "a /recap| b"],
  ["a /rec|ap b| c", "a |/recap b| c"],
  ["|a /re|cap b", "|a /recap| b"],
])("%j becomes %j", (marked, expected) => {
  const { text, start, end } = read(marked);
  const wanted = read(expected);
  expect(keepOutOfSkills(start, end, getSkillTokens(text, SKILLS))).toEqual([wanted.start, wanted.end]);
});

test.each([
  ["Backspace", "a /recap| b", "a |b"],
  ["Backspace", "a /recap |b", "a |b"],
  ["Backspace", "a /recap b|", undefined],
  ["Delete", "a |/recap b", "a |b"],
  ["Delete", "a| /recap b", undefined],
  ["Delete", "|a /re|cap b", "| b"],
] as const)("%s in %j", (key, marked, expected) => {
  const { text, start, end } = read(marked);
  const wanted = expected === undefined ? undefined : read(expected);
  expect(deleteWithSkills(text, [start, end], key, getSkillTokens(text, SKILLS))).toEqual(
    wanted && { text: wanted.text, caret: wanted.start },
  );
});

const recap: TokenSuggestion = { key: "skill:recap", kind: "skill", skill: { name: "recap", keywords: ["Summary"] } };
const attach: TokenSuggestion = {
  key: "mention:files",
  kind: "action",
  action: { id: "files", label: "Files and folders", onSelect: () => {} },
};

test.each([
  ["/re|", recap, "/recap |"],
  ["/re| it", recap, "/recap| it"],
  ["look @fi| here", attach, "look |here"],
  ["@fi| here", attach, "| here"],
] as const)("choosing in %j", (marked, suggestion, expected) => {
  const { text, start } = read(marked);
  const wanted = read(expected);
  expect(chooseSuggestion(text, getActiveFragment(text, start)!, suggestion)).toEqual({
    text: wanted.text,
    caret: wanted.start,
  });
});

test("a suggestion matches by name, description and keywords", () => {
  expect(["", " SUMM ", "cap", "x"].map((query) => matchesQuery(recap, query))).toEqual([true, true, true, false]);
});
