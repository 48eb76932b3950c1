import { states } from "@velto/definitions/us-states";
import { expect, test } from "vitest";
import { compensationFaults, formatBrokerCompensation, formatBrokerCompensationScope } from "./broker-compensation";

const terms = {
  compensation: 1.25,
  additionalCompensation: 500,
  minimumCompensation: 1000,
  maximumCompensation: 5000,
  states: Object.fromEntries(states.map((state) => [state, state === "ak" || state === "al"])),
  appliesToAllStates: false,
  applyForPurchase: true,
  applyForRefinance: false,
};

test.each([
  [{}, "1.25% + $500  $1,000 - $5,000"],
  [{ compensation: 2, additionalCompensation: 0, maximumCompensation: 0 }, "2%"],
  [{ compensation: 1.0625, additionalCompensation: 500.5, minimumCompensation: 0 }, "1.063% + $501"],
])("%o", (changed, text) => {
  expect(formatBrokerCompensation({ ...terms, ...changed })).toBe(text);
});

test("the scope names team, states and purpose", () => {
  const teams = [{ identifier: "lak", name: "Lakeside" }];
  expect(formatBrokerCompensationScope(terms, teams)).toBe("All Teams · AL, AK · Purchase");
  const other = { ...terms, appliesToAllStates: true, applyForRefinance: true };
  expect(formatBrokerCompensationScope({ ...other, teamIdentifier: "lak" }, teams)).toBe(
    "Lakeside · All States · Purchase & Refinance",
  );
  expect(formatBrokerCompensationScope({ ...other, teamIdentifier: "gone" }, teams)).toMatch(/^gone · /);
});

test.each([
  [{}, []],
  [{ maximumCompensation: 0 }, []],
  [{ maximumCompensation: 500, applyForPurchase: false }, ["maximumCompensation", "applyForRefinance"]],
  [{ compensation: -1 }, ["compensation"]],
  [{ additionalCompensation: Number.NaN, states: {} }, ["additionalCompensation", "states"]],
])("%o is refused at %j", (changed, fields) => {
  expect(compensationFaults({ ...terms, ...changed }).map(({ field }) => field)).toEqual(fields);
});
