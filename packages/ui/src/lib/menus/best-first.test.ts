import { expect, it } from "vitest";
import { bestFirst, bestNamesFirst } from "./best-first";

const PLACES = [
  { label: "Arkansas", code: "ar" },
  { label: "Kansas", code: "ks" },
  { label: "Massachusetts", code: "ma" },
  { label: "New Mexico", code: "nm" },
  { label: "Alabama", code: "al" },
  { label: "Canonsburg" },
  { label: "Cañon" },
];
const labelOf = ({ label }: { label: string }) => label;

it.each([
  ["kansas", "Kansas"],
  ["Mex ", "New Mexico"],
  ["MA", "Massachusetts"],
  ["canon", "Cañon"],
  ["", "Arkansas"],
])("puts first what %j means", (typed, found) => {
  expect(bestFirst(PLACES, typed, labelOf)[0]).toMatchObject({ label: found });
  expect(bestNamesFirst(PLACES, typed, labelOf)[0]).toMatchObject({ label: found });
});

it("puts the group first that has it", () => {
  const groups = [{ items: [{ label: "Select All" }] }, { items: PLACES }];
  const [first] = bestFirst(groups, "al", labelOf) as typeof groups;
  expect(first?.items[0]).toMatchObject({ label: "Alabama" });
  const inPlace = groups.map((group) => ({ ...group, isInPlace: true }));
  expect(bestFirst(inPlace, "al", labelOf)[0]).toMatchObject({ items: [{ label: "Select All" }] });
});
