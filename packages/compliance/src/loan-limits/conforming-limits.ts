import { CONVENTIONAL_LOAN_LIMITS_2026 } from "./conventional-limits";
import { type CountyInput, resolveLoanLimitCounty } from "./counties";
import { LIMITS_2026 } from "./counties-2026";
import { loanLimitState } from "./states";

/** Newest first. In counties with cheap homes FHA's limits may be as low as the last ones. */
const TABLES = [
  {
    year: 2026,
    base: LIMITS_2026[0],
    counties: CONVENTIONAL_LOAN_LIMITS_2026,
    lowestFha: [541_287, 693_050, 837_700, 1_041_125],
  },
];

/** By law the base limit is half as high again here, so that a loan up to it has a standard balance. */
const RAISED_BASE = new Set(["AK", "GU", "HI", "VI"]);

export interface ConformingLimits {
  /** Above it a loan has a high balance. */
  base: number;
  /** Above it no conforming loan is possible; missing while the county is unknown. */
  county: number | undefined;
  /** The least that FHA insures loans up to in any county. */
  lowestFha: number;
  /** The year whose table these limits come from. */
  year: number;
}

/**
 * The conforming limits of a property in dollars. A year without its own table, as next year is until the new limits
 * are published, uses the newest earlier one. Properties of other than one to four units have none.
 */
export function conformingLimits(location: CountyInput, units: number, year: number): ConformingLimits | undefined {
  const table = TABLES.find((entry) => entry.year <= year) ?? TABLES.at(-1)!;
  const base = table.base[units - 1];
  if (base === undefined) return undefined;
  const county = resolveLoanLimitCounty(location);
  const state = county?.state ?? loanLimitState(location.state);
  const [, , ...limits] = (county && table.counties.get(county.fips)) ?? [];
  return {
    base: state && RAISED_BASE.has(state) ? base * 1.5 : base,
    county: limits[units - 1],
    lowestFha: table.lowestFha[units - 1]!,
    year: table.year,
  };
}
