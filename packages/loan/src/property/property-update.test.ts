import { expect, test } from "vitest";
import { propertyUpdate } from "./property-update";

const property = { streetAddress: "1 Main St", city: "Richmond", state: "va", zip: "23220", county: "RICHMOND CITY" };

test.each<[string, object, object]>([
  ["a new city loses the county", { city: "Roanoke" }, { ...property, city: "Roanoke", county: undefined }],
  ["a repeated street keeps it", { streetAddress: "1 Main St" }, property],
  ["another letter case counts", { city: "richmond" }, { ...property, city: "richmond", county: undefined }],
  [
    "the chosen county holds",
    { state: "md", county: "KENT COUNTY" },
    { ...property, state: "md", county: "KENT COUNTY" },
  ],
  ["other facts leave the address alone", { estimatedValue: 1 }, { ...property, estimatedValue: 1 }],
])("%s", (_name, update, expected) => {
  expect(propertyUpdate(property, update)).toEqual(expected);
});
