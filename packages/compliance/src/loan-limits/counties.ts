import { CONVENTIONAL_LOAN_LIMITS_2026 } from "./conventional-limits";
import { loanLimitState } from "./states";

interface LoanLimitCounty {
  /** Five digits, leading zeros included. */
  fips: string;
  /** Upper case with its legal suffix, the form in which properties store their county. */
  name: string;
  /** Two letters, upper case. */
  state: string;
}

export const LOAN_LIMIT_COUNTIES: readonly LoanLimitCounty[] = Array.from(
  CONVENTIONAL_LOAN_LIMITS_2026,
  ([fips, [state, name]]) => ({ fips, name, state }),
);

const AMBIGUOUS = "ambiguous";
const fipsByName = new Map<string, string>();
const fipsByAlias = new Map<string, string>();
for (const { fips, name, state } of LOAN_LIMIT_COUNTIES) {
  const normalized = normalizeCounty(name);
  const alias = `${state}:${withoutSuffix(normalized)}`;
  fipsByName.set(`${state}:${normalized}`, fips);
  fipsByAlias.set(alias, fipsByAlias.has(alias) ? AMBIGUOUS : fips);
}

/** Full names stay apart (St. Louis County, St. Louis City); spelling and punctuation don't matter. */
export function normalizeCounty(text: string): string {
  return text
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .toUpperCase()
    .replace(/\bSAINT\b/g, "ST")
    .replace(/[^A-Z0-9 ]/g, "")
    .replace(/ +/g, " ")
    .trim();
}

export function countyAlias(text: string): string {
  return withoutSuffix(normalizeCounty(text));
}

function withoutSuffix(normalized: string): string {
  return normalized.replace(
    / (?:CITY AND BOROUGH|CENSUS AREA|PLANNING REGION|MUNICIPALITY|MUNICIPIO|COUNTY|PARISH|BOROUGH|CITY)$/,
    "",
  );
}

export interface CountyInput {
  /** Code or name. */
  state?: string;
  /** Full or short name. */
  county?: string;
  countyFips?: string;
}

/** The one county that is meant, or nothing. */
export function resolveLoanLimitCounty({ state, county, countyFips }: CountyInput): LoanLimitCounty | undefined {
  const code = loanLimitState(state);
  const fips = countyFips?.trim() || (code && county?.trim() && fipsOf(code, county));
  const entry = fips && CONVENTIONAL_LOAN_LIMITS_2026.get(fips);
  if (!entry || (code && code !== entry[0])) return undefined;
  return { fips, name: entry[1], state: entry[0] };
}

function fipsOf(state: string, county: string): string | undefined {
  const name = normalizeCounty(county);
  return (
    fipsByName.get(`${state}:${name}`) ??
    // The short name of James City County has a suffix's word, too.
    fipsByAlias.get(`${state}:${name}`) ??
    fipsByAlias.get(`${state}:${withoutSuffix(name)}`)
  );
}
