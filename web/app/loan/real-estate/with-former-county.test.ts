import { expect, it } from "vitest";
import { withFormerCounty } from "./with-former-county";

it("brings a county back with its place, whatever was corrected on the way", () => {
  let property: Parameters<typeof withFormerCounty>[0] = {
    _id: "1",
    city: "Omaha",
    state: "ne",
    zip: "68104",
    county: "DOUGLAS COUNTY",
  };
  const move = (moved: { streetAddress?: string; city?: string; state?: string; zip?: string }) => {
    const update = withFormerCounty(property, moved);
    // What the backend does with a place whose county isn't told.
    property = { ...property, county: moved.streetAddress ? property.county : undefined, ...update };
    return property.county;
  };
  expect(move({ city: "Lincoln" })).toBeUndefined();
  expect(move({ zip: "68508" })).toBeUndefined();
  property.county = "LANCASTER COUNTY";
  expect(move({ city: "Omaha" })).toBeUndefined();
  expect(move({ zip: "68104" })).toBe("DOUGLAS COUNTY");
  property.county = "SARPY COUNTY";
  expect(move({ streetAddress: "12 O St" })).toBe("SARPY COUNTY");
  expect(withFormerCounty(property, { state: "ia", county: "POLK COUNTY" }).county).toBe("POLK COUNTY");
});
