import {
  type HousingCostEntry,
  type HousingCosts,
  type LoanHousingCosts,
  monthlyAmountCents,
  resolveHousingCosts,
} from "../fees/housing-costs";
import type { MonthlyHousingCosts, ScenarioSource } from "./types";

/** Stand in until the tax bill and the insurance policy are known. */
const ESTIMATED_TAX_SHARE = 0.009;
const ESTIMATED_ANNUAL_INSURANCE = 1600;

export function monthlyHousingCosts(source: ScenarioSource, propertyValue: number | undefined): MonthlyHousingCosts {
  const resolved = resolveHousingCosts(source.property?.costs, source.scenario.costOverrides);
  const costs = source.loanHousingCosts ? withLoanRecord(resolved, source.loanHousingCosts) : resolved;
  const monthly = (entry: HousingCostEntry | undefined) => (entry ? monthlyAmountCents(entry) / 100 : 0);

  const estimatedTax = propertyValue ? (propertyValue * ESTIMATED_TAX_SHARE) / 12 : undefined;
  const monthlyAdditionalInsurance = monthly(costs.floodInsurance) + monthly(costs.supplementalInsurance);
  return {
    monthlyTax: costs.propertyTax ? monthly(costs.propertyTax) : estimatedTax,
    monthlyInsurance: costs.homeownersInsurance ? monthly(costs.homeownersInsurance) : ESTIMATED_ANNUAL_INSURANCE / 12,
    monthlyHoa: monthly(costs.associationDues),
    monthlyAdditionalInsurance,
    monthlyOther:
      monthlyAdditionalInsurance +
      monthly(costs.groundRent) +
      monthly(costs.leaseholdPayments) +
      monthly(costs.maintenance) +
      monthly(costs.other),
    taxIsEstimate: !costs.propertyTax,
    insuranceIsEstimate: !costs.homeownersInsurance,
  };
}

/** The loan's own record of tax and insurance decides both, also when it knows nothing of one. */
function withLoanRecord(costs: HousingCosts, record: LoanHousingCosts): HousingCosts {
  const annual = (amountCents: number | null | undefined): HousingCostEntry | undefined =>
    amountCents === undefined || amountCents === null ? undefined : { amountCents, frequency: "annual" };
  const installments = record.propertyTaxInstallments ?? [];
  const tax =
    installments.length > 0
      ? installments.reduce((sum, installment) => sum + installment.amountCents, 0)
      : record.annualPropertyTaxAmountCents;
  return { ...costs, propertyTax: annual(tax), homeownersInsurance: annual(record.annualInsuranceAmountCents) };
}
