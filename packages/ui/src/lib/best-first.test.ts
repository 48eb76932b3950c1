import { expect, it } from "vitest";
import { bestFirst } from "./best-first";

const STATES = [
  { label: "Arkansas", code: "ar" },
  { label: "Kansas", code: "ks" },
  { label: "Massachusetts", code: "ma" },
  { label: "New Mexico", code: "nm" },
  { label: "Alabama", code: "al" },
];
const labelOf = ({ label }: { label: string }) => label;

it.each([
  ["kansas", "Kansas"],
  ["Mex ", "New Mexico"],
  ["MA", "Massachusetts"],
  ["", "Arkansas"],
])("puts first what %j means", (typed, found) => {
  expect(bestFirst(STATES, typed, labelOf)[0]).toMatchObject({ label: found });
});

it("puts the group first that has it", () => {
  const groups = [{ items: [{ label: "Select All" }] }, { items: STATES }];
  const [first] = bestFirst(groups, "al", labelOf) as typeof groups;
  expect(first?.items[0]).toMatchObject({ label: "Alabama" });
  const inPlace = groups.map((group) => ({ ...group, isInPlace: true }));
  expect(bestFirst(inPlace, "al", labelOf)[0]).toMatchObject({ items: [{ label: "Select All" }] });
});
