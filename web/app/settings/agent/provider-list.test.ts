import { expect, test } from "vitest";
import { listProviders } from "./provider-list";
import { initials, providerName } from "./provider-names";

test.each([
  ["harbor", "Harbor", "H"],
  ["harbor-mid_west", "Harbor Mid West", "HM"],
  ["harborAI", "HarborAI", "H"],
  ["two  words", "Two  words", "TW"],
])("%s is shown as %s and %s", (id, name, letters) => {
  expect([providerName(id), initials(id)]).toEqual([name, letters]);
});

test.each([
  ["  ", ["Alder Two 1", "Birch 2"]],
  [" LARGE ", ["Birch 2"]],
  ["alder", ["Alder Two 1"]],
  ["oak", []],
])("a search for %j", (search, expected) => {
  const config = {
    birch: { enabled: true, models: { "birch-large": true, "birch-small": false } },
    "alder-two": { enabled: false, models: { mini: false } },
  };
  const found = listProviders(config, search);
  expect(found.map(({ name, models }) => `${name} ${models.length}`)).toEqual(expected);
});
