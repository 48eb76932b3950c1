import { expect, test } from "vitest";
import { inboxSearch } from "./search";

const ENTRY = "camila ortuzar camila@example.com +15035550152 (503) 555-0152 the binder is coming tomorrow";

test.each([
  [" ", true],
  ["Binder  camila", true],
  ["camila wire", false],
  ["503-555-0152", true],
  ["+1 503.555.0152", true],
  ["(503) 555", true],
  ["503-555-0153", false],
  ["9-1", false],
])("a search for %j", (search, isFound) => {
  expect(inboxSearch(search)(ENTRY)).toBe(isFound);
});
