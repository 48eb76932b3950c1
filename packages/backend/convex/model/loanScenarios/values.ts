import type { ScenarioSource } from "./types";

const dollars = (cents: number | undefined) => (cents === undefined ? undefined : cents / 100);

/** Amounts of a scenario in dollars, and the ratios between them in percent. */
export function scenarioValues({ scenario, property, ...source }: ScenarioSource) {
  const purchasePrice = dollars(scenario.purchasePriceAmountCents ?? property?.purchasePriceAmountCents);
  const appraisal = dollars(property?.appraisedValueAmountCents ?? property?.estimatedValueAmountCents);
  const propertyValue =
    scenario.purpose?.kind === "purchase" && purchasePrice
      ? appraisal
        ? Math.min(purchasePrice, appraisal)
        : purchasePrice
      : appraisal;
  const loanAmount = dollars(scenario.baseLoanAmountCents ?? scenario.noteAmountCents);
  const noteAmount = dollars(scenario.noteAmountCents ?? scenario.baseLoanAmountCents);

  const ratio = (subordinate: number | undefined) =>
    loanAmount && propertyValue && subordinate !== undefined
      ? ((loanAmount + subordinate) / propertyValue) * 100
      : undefined;
  const ltvPercent = ratio(0);
  const cltvPercent = ratio(dollars(source.subordinateBalanceAmountCents));
  const hcltvPercent = ratio(dollars(source.subordinateLimitAmountCents));
  return { propertyValue, loanAmount, noteAmount, ltvPercent, cltvPercent, hcltvPercent };
}

export type ScenarioValues = ReturnType<typeof scenarioValues>;
