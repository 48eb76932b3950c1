import { INTEGRATION_CATALOG } from "@velto/definitions/integrations/catalog";
import { expect, test } from "vitest";
import {
  ALL_INTEGRATIONS,
  getCatalogIntegration,
  getVerificationIntegration,
  INTEGRATION_GROUPS,
  matchesSearch,
} from "./definitions";

test("the catalogue is complete, and each service has an address of its own", () => {
  const entries = Object.values(INTEGRATION_CATALOG).flat();
  expect([entries.length, new Set(entries.map(({ slug }) => slug)).size]).toEqual([71, 71]);
  expect(INTEGRATION_GROUPS.map(({ definitions }) => definitions.length)).toEqual([2, 2, 17, 42, 1]);
  expect(new Set(ALL_INTEGRATIONS.map(({ kind }) => kind)).size).toBe(64);
  expect(entries.every(({ domain }) => domain)).toBe(true);
});

test.each([
  ["encompass", undefined, undefined],
  ["plaid", "Plaid", undefined],
  ["equifax-twn", "Equifax", undefined],
  ["lodestar", undefined, "LodeStar"],
  ["salesforce", undefined, undefined],
  ["advantage-credit-bureau", undefined, undefined],
  ["Xactus", undefined, undefined],
  ["xactus", undefined, "Xactus"],
])("%s leads to the page of its kind", (slug, verification, catalog) => {
  expect([getVerificationIntegration(slug)?.title, getCatalogIntegration(slug)?.title]).toEqual([
    verification,
    catalog,
  ]);
});

test("agencies are found by their network", () => {
  expect(ALL_INTEGRATIONS.filter((definition) => matchesSearch(definition, "sharperlending"))).toHaveLength(9);
});
