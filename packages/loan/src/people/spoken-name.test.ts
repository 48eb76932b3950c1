import { expect, test } from "vitest";
import { spokenName } from "./spoken-name";

test.each([
  ["JENNIFER", "Jennifer"],
  ["jennifer", "Jennifer"],
  ["MARY-ANN LOU", "Mary-Ann Lou"],
  ["ŁUCJA", "Łucja"],
  ["ʻIOLANI KAʻAHUMANU", "ʻIolani Kaʻahumanu"],
  ["J.R.", "J.R."],
  ["AJ", "AJ"],
  ["DeShawn", "DeShawn"],
  ["", ""],
])("%j is addressed as %j", (name, spoken) => {
  expect(spokenName(name)).toBe(spoken);
});
