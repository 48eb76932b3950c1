import { stateNames } from "@velto/definitions/us-states";

/** Postal codes by upper-case name, as lenders' files write the states: territories have loan limits too. */
export const LOAN_LIMIT_STATES: ReadonlyMap<string, string> = new Map([
  ...Object.entries(stateNames).map(([code, name]) => [name.toUpperCase(), code.toUpperCase()] as const),
  ["AMERICAN SAMOA", "AS"],
  ["GUAM", "GU"],
  ["(NORTHERN) MARIANA ISLANDS", "MP"],
  ["PUERTO RICO", "PR"],
  ["VIRGIN ISLANDS", "VI"],
]);

/** The postal code of a state given by code or name; what is neither comes back in upper case. */
export function loanLimitState(state: string | undefined): string | undefined {
  const given = state?.trim().toUpperCase();
  return given && (LOAN_LIMIT_STATES.get(given) ?? given);
}
