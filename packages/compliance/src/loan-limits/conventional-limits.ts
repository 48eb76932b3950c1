import { COUNTIES_2026, LIMITS_2026 } from "./counties-2026";

/** State code, county name, then the limits for one to four units in dollars. */
type ConventionalLoanLimit = readonly [
  state: string,
  county: string,
  oneUnit: number,
  twoUnits: number,
  threeUnits: number,
  fourUnits: number,
];

/** By five-digit FIPS code. */
export const CONVENTIONAL_LOAN_LIMITS_2026: ReadonlyMap<string, ConventionalLoanLimit> = readCounties(
  COUNTIES_2026,
  LIMITS_2026,
);

function readCounties(text: string, limits: readonly (readonly [number, number, number, number])[]) {
  const rows = new Map(limits.map((row) => [row[0], row]));
  const counties = new Map<string, ConventionalLoanLimit>();
  let stateNumber = "";
  let state = "";
  for (const line of text.trim().split("\n")) {
    const space = line.indexOf(" ");
    const number = line.slice(0, space);
    if (number.length === 2) {
      stateNumber = number;
      state = line.slice(space + 1);
      continue;
    }
    const oneUnit = Number(line.slice(line.lastIndexOf(" ")));
    const name = oneUnit ? line.slice(space + 1, line.lastIndexOf(" ")) : line.slice(space + 1);
    counties.set(stateNumber + number, [state, name, ...rows.get(oneUnit || limits[0]![0])!]);
  }
  return counties;
}
