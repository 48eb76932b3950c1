import { expect, test } from "vitest";
import { accepts } from "@velto/utils/check";
import {
  MismoPropertyClassification,
  PropertyClassification,
  propertyFromMismo,
  propertyToMismo,
} from "./property-classification";

const WRONG_COUNT = "Unit count must be a positive integer (at least two for Multi-Unit)";
const WRONG_TYPE = "Use the matching property type for a manufactured home or project unit";

test.each<[PropertyClassification, MismoPropertyClassification]>([
  [{ type: "singleFamily" }, { FinancedUnitCount: 1 }],
  [
    {
      type: "singleFamily",
      attachment: "Detached",
      project: { legalStructure: "CommonInterestApartment", pud: false },
    },
    {
      AttachmentType: "Detached",
      FinancedUnitCount: 1,
      ProjectLegalStructureType: "CommonInterestApartment",
      PUDIndicator: false,
    },
  ],
  [
    {
      type: "singleFamily",
      construction: { value: "Other", description: "Straw bale" },
      estate: { value: "Other" },
    },
    {
      FinancedUnitCount: 1,
      ConstructionMethodType: "Other",
      ConstructionMethodTypeOtherDescription: "Straw bale",
      PropertyEstateType: "Other",
    },
  ],
  [{ type: "condo" }, { FinancedUnitCount: 1, ProjectLegalStructureType: "Condominium" }],
  [
    { type: "condo", pud: false, estate: { value: "Leasehold" } },
    {
      FinancedUnitCount: 1,
      ProjectLegalStructureType: "Condominium",
      PUDIndicator: false,
      PropertyEstateType: "Leasehold",
    },
  ],
  [
    { type: "coOp", construction: { value: "SiteBuilt" } },
    { FinancedUnitCount: 1, ProjectLegalStructureType: "Cooperative", ConstructionMethodType: "SiteBuilt" },
  ],
  [
    { type: "pud", unitCount: 1 },
    { FinancedUnitCount: 1, PUDIndicator: true },
  ],
  [
    { type: "pud", legalStructure: "Condominium" },
    { PUDIndicator: true, ProjectLegalStructureType: "Condominium" },
  ],
  [{ type: "manufactured" }, { ConstructionMethodType: "Manufactured" }],
  [
    { type: "manufactured", mobileHome: true, unitCount: 2 },
    { ConstructionMethodType: "MobileHome", FinancedUnitCount: 2 },
  ],
  [
    { type: "manufactured", project: { pud: true, legalStructure: "Condominium" } },
    { ConstructionMethodType: "Manufactured", PUDIndicator: true, ProjectLegalStructureType: "Condominium" },
  ],
  [
    { type: "multiUnit", unitCount: 4, project: { pud: true } },
    { FinancedUnitCount: 4, PUDIndicator: true },
  ],
])("%j and its descriptors agree both ways", (classification, descriptors) => {
  expect(accepts(PropertyClassification, classification)).toBe(true);
  expect(accepts(MismoPropertyClassification, descriptors)).toBe(true);
  expect(propertyToMismo(classification)).toStrictEqual(descriptors);
  expect(propertyFromMismo(descriptors)).toStrictEqual(classification);
});

// Two classifications can say the same: the way back picks one, and the descriptors stay.
test.each<PropertyClassification>([
  { type: "condo", construction: { value: "Manufactured" } },
  { type: "pud", unitCount: 3, legalStructure: "Cooperative" },
  { type: "multiUnit", unitCount: 2, construction: { value: "MobileHome" } },
])("%j keeps its descriptors", (classification) => {
  const descriptors = propertyToMismo(classification);
  expect(propertyToMismo(propertyFromMismo(descriptors)!)).toStrictEqual(descriptors);
});

test("descriptors without a unit count don't tell a house from a multi-unit building", () => {
  expect(propertyToMismo({ type: "multiUnit" })).toStrictEqual({});
  expect(propertyFromMismo({})).toBeUndefined();
});

test.each<[PropertyClassification, string]>([
  [{ type: "multiUnit", unitCount: 1 }, WRONG_COUNT],
  [{ type: "pud", unitCount: 0 }, WRONG_COUNT],
  [{ type: "manufactured", unitCount: 2.5 }, WRONG_COUNT],
  [{ type: "singleFamily", project: { pud: true } }, WRONG_TYPE],
  [{ type: "singleFamily", project: { legalStructure: "Cooperative" } }, WRONG_TYPE],
  [{ type: "singleFamily", construction: { value: "MobileHome" } }, WRONG_TYPE],
])("refuses %j", (classification, message) => {
  expect(() => propertyToMismo(classification)).toThrow(message);
});

test.each([
  { type: "singleFamily", unitCount: 1 },
  { type: "condo", pud: true },
  { type: "condo", project: {} },
  { type: "manufactured", construction: { value: "SiteBuilt" } },
  { type: "coOp", estate: { value: "FeeSimple", description: "known values need none" } },
])("%j is no classification", (value) => {
  expect(accepts(PropertyClassification, value)).toBe(false);
});
