import { centsToDollars } from "@velto/utils/money";
import type { ScenarioSource } from "./types";

/** An amount of nothing, or one that is typed below zero, counts as not entered. */
const positive = (cents: number | undefined) => (cents !== undefined && cents > 0 ? cents : undefined);

/** In percent, cut off after two decimals: 80.002 % needs no insurance. What is left of a division must not matter. */
const agencyRatio = (share: number) => Math.floor(Number((share * 10_000).toFixed(6))) / 100;

export const WORKS_NOT_COUNTED = "This program doesn't work out renovation and construction loans.";

/** Amounts of a scenario in dollars, and the ratios between them in percent. */
export function scenarioValues({ scenario, property, ...source }: ScenarioSource) {
  const purchasePrice = positive(scenario.purchasePriceAmountCents ?? property?.purchasePriceAmountCents);
  const appraisal = property?.appraisedValueAmountCents ?? property?.estimatedValueAmountCents;
  const propertyValue =
    scenario.purpose?.kind === "purchase" && purchasePrice
      ? Math.min(purchasePrice, positive(appraisal) ?? purchasePrice)
      : appraisal;
  const loanAmount = positive(scenario.baseLoanAmountCents ?? scenario.noteAmountCents);
  const noteAmount = positive(scenario.noteAmountCents ?? scenario.baseLoanAmountCents);

  const value = scenario.works ? undefined : positive(propertyValue);
  const ratio = (subordinate: number | undefined) =>
    loanAmount && value && subordinate !== undefined ? agencyRatio((loanAmount + subordinate) / value) : undefined;
  return {
    propertyValue: centsToDollars(propertyValue),
    loanAmount: centsToDollars(loanAmount),
    noteAmount: centsToDollars(noteAmount),
    ltvPercent: ratio(0),
    shownLtvPercent: loanAmount && value ? (loanAmount / value) * 100 : undefined,
    cltvPercent: ratio(source.subordinateBalanceAmountCents),
    hcltvPercent: ratio(source.subordinateLimitAmountCents),
  };
}

export type ScenarioValues = ReturnType<typeof scenarioValues>;
