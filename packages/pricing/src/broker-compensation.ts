/*
 * Finds the faults in an investor's compensation terms and writes the terms as two short labels,
 * one for the amounts and one for the scope. The check and the scope label both take their states
 * from coveredStates, so they agree on what counts as selected. The formatters check nothing
 * themselves: optional amounts of zero or less are left out of the text, and terms with faults
 * still give a label.
 */
import { type StateCode, states } from "@velto/definitions/us-states";
import { LOCALE } from "@velto/utils/locale";
import { wholeDollarText } from "@velto/utils/money";

/** What an investor pays for a loan: a share of it and a flat amount, within bounds. */
export interface CompensationTerms {
  /**
   * In percent: 1.25 means 1.25 %, not 125 %.
   */
  compensation: number;
  additionalCompensation?: number;
  minimumCompensation?: number;
  maximumCompensation?: number;
  states: Readonly<Record<string, boolean>>;
  applyForPurchase: boolean;
  applyForRefinance: boolean;
}

/**
 * Goes through the known state codes, not the record's keys, so unknown keys are ignored and the
 * result keeps the order of that list.
 */
export const coveredStates = (terms: Pick<CompensationTerms, "states">): StateCode[] =>
  states.filter((state) => terms.states[state]);

type Fault = { field: keyof CompensationTerms; message: string };

const AMOUNTS = ["compensation", "minimumCompensation", "maximumCompensation", "additionalCompensation"] as const;

/** All faults that keep an agreement from being stored. */
export function compensationFaults(terms: CompensationTerms): Fault[] {
  const { minimumCompensation: minimum = 0, maximumCompensation: maximum = 0 } = terms;
  // NaN fails the comparison and Infinity the finiteness test, while a missing amount counts as 0
  // and passes.
  const faults = AMOUNTS.filter((field) => !((terms[field] ?? 0) >= 0 && Number.isFinite(terms[field] ?? 0))).map(
    (field): Fault => ({ field, message: "Enter an amount of zero or more." }),
  );
  if (coveredStates(terms).length === 0) faults.push({ field: "states", message: "Select at least 1 state." });
  // A maximum of 0 sets no bound: a minimum of 500 passes with 0 or 500, but not with 400.
  if (maximum > 0 && maximum < minimum)
    faults.push({
      field: "maximumCompensation",
      message: "Enter a maximum at least as large as the minimum, or 0 for no maximum.",
    });
  if (!terms.applyForPurchase && !terms.applyForRefinance)
    faults.push({ field: "applyForRefinance", message: "Select purchase loans, refinance loans, or both." });
  return faults;
}

const percent = new Intl.NumberFormat(LOCALE, { maximumFractionDigits: 3, useGrouping: false });

/** "1.25% + $500  $1,000 - $5,000": the share, and after two blanks its bounds. */
export function formatBrokerCompensation(terms: CompensationTerms): string {
  const { compensation, additionalCompensation = 0, minimumCompensation = 0, maximumCompensation = 0 } = terms;
  const share = `${percent.format(compensation)}%`;
  const first = additionalCompensation > 0 ? `${share} + ${wholeDollarText(additionalCompensation)}` : share;
  // Bounds are shown only as a pair: a minimum without a maximum doesn't appear.
  if (minimumCompensation <= 0 || maximumCompensation <= 0) return first;
  return `${first}  ${wholeDollarText(minimumCompensation)} - ${wholeDollarText(maximumCompensation)}`;
}

/** "All Teams · All States · Purchase & Refinance" */
export function formatBrokerCompensationScope(
  terms: CompensationTerms & { appliesToAllStates: boolean; teamIdentifier?: string },
  teams: readonly { identifier: string; name: string }[],
): string {
  const { teamIdentifier, applyForPurchase, applyForRefinance } = terms;
  // An identifier that isn't among the teams is shown as it stands.
  const team = teamIdentifier
    ? (teams.find(({ identifier }) => identifier === teamIdentifier)?.name ?? teamIdentifier)
    : "All Teams";
  const places = terms.appliesToAllStates
    ? "All States"
    : coveredStates(terms)
        .map((state) => state.toUpperCase())
        .join(", ");
  const purpose = applyForPurchase ? (applyForRefinance ? "Purchase & Refinance" : "Purchase") : "Refinance";
  return [team, places, purpose].join(" · ");
}
