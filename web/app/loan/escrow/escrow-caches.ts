import { api } from "@velto/backend/convex/_generated/api";
import { type LoanHousingCosts, updateLoanHousingCosts } from "@velto/loan/fees/housing-costs";
import { loanFeeInputsKey, quotedAt } from "@velto/loan/fees/inputs-key";
import { resolveLoanFees } from "@velto/loan/fees/resolve";
import { housingChargesOf } from "@velto/loan/fees/tax-bills";
import { summarizeLoanClosingCosts } from "@velto/loan/fees/summarize";
import { resolveLoanScenarioFacts } from "@velto/loan/scenarios/facts";
import type { DebtBasis, ScenarioTerms } from "@velto/loan/scenarios/types";
import { attempt } from "@velto/pricing/pricing-facts";
import { centsToDollars } from "@velto/utils/money";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { patchProperty, patchScenario } from "@/lib/records/loan-file-records";
import { patchLoan } from "@/lib/records/patch-loan";

export type EscrowView = FunctionReturnType<typeof api.loanEscrow.get>;
export type EscrowEdit = FunctionArgs<typeof api.loanEscrow.update>;
type Election = EscrowEdit["update"]["escrowElection"];
type Working = NonNullable<FunctionReturnType<typeof api.loanFees.working>>;

/** Taxes and insurance of the loan. Until it has a record of its own, those of its property count. */
export function housingCostsOf({ loan, property }: Pick<EscrowView, "loan" | "property">): LoanHousingCosts {
  const { propertyTax, homeownersInsurance } = property?.costs ?? {};
  return (
    loan.housingCosts ?? {
      ...(propertyTax && { annualPropertyTaxAmountCents: propertyTax.amountCents }),
      ...(homeownersInsurance && { annualInsuranceAmountCents: homeownersInsurance.amountCents }),
    }
  );
}

/** The arithmetic of a scenario with these taxes and insurance, as the backend will do it. */
const factsOf = (
  { loan, property }: EscrowView,
  loanHousingCosts: LoanHousingCosts,
  scenario: ScenarioTerms,
  amounts: DebtBasis = {},
) =>
  attempt(() =>
    resolveLoanScenarioFacts({
      ...amounts,
      scenario,
      property,
      loanHousingCosts,
      anticipatedClosingDate: loan.anticipatedClosingDate,
      at: Date.now(),
    }),
  );

function workingWith(value: Working, view: EscrowView, costs: LoanHousingCosts, election: Election): Working {
  const { calculation, scenarioId, lenderCreditAmountCents, summary } = value;
  const scenario = { ...calculation.scenario, ...(election && { escrowElection: election }) };
  const resolved = factsOf(view, costs, scenario);
  // Terms that contradict each other have no costs, before the edit as after it.
  if ("fault" in resolved) return value;
  const now = Date.now();
  const housing = housingChargesOf(scenario, resolved.result.housing, costs, view.loan, now);
  const fees = resolveLoanFees({
    derived: [...calculation.derived, ...housing.charges],
    lenderCreditAmountCents,
    now,
    propertyId: view.loan.subjectPropertyId,
    quoteInputsKey: loanFeeInputsKey(
      view.loan,
      scenario,
      view.property,
      quotedAt(calculation.sources, scenarioId, now),
    ),
    scenarioId,
    sources: calculation.sources,
  });
  const totals = summarizeLoanClosingCosts(fees, [...calculation.warnings, ...housing.warnings], summary);
  return { ...value, ...fees, ...totals, lenderCreditAmountCents, calculation: { ...calculation, scenario } };
}

/** What the borrower pays each month follows from taxes and insurance in every scenario. */
function showPayments(store: OptimisticLocalStore, view: EscrowView, costs: LoanHousingCosts): void {
  const paymentOf = (scenario: ScenarioTerms) => {
    const rate = scenario.rate?.noteRatePercent;
    const payment = attempt(() => {
      const resolved = factsOf(view, costs, scenario);
      return "result" in resolved && rate !== undefined ? resolved.result.paymentAtRate(rate) : undefined;
    });
    return ("result" in payment && payment.result?.total) || null;
  };
  for (const { args, value } of store.getAllQueries(api.loanScenarioPricing.summary)) {
    if (!value || !view.scenario || value.scenarioId !== view.scenario._id) continue;
    // It may be waiting for an edit of before: the premium in it may be that of another loan amount.
    if (value.monthlyPayment === null) continue;
    const resolved = factsOf(view, costs, view.scenario, value);
    const { dtiPercent, dscr } = "result" in resolved ? resolved.result.facts : {};
    store.setQuery(api.loanScenarioPricing.summary, args, {
      ...value,
      dtiPercent: dtiPercent ?? value.dtiPercent,
      dscr: dscr ?? value.dscr,
      monthlyPayment: paymentOf(view.scenario),
    });
  }
  const scenarios = store.getAllQueries(api.loanScenarios.list).flatMap(({ value }) => value ?? []);
  const ids = scenarios.flatMap(({ _id, loanId }) => (loanId === view.loan._id ? [_id] : []));
  for (const id of new Set([...ids, ...(view.scenario ? [view.scenario._id] : [])]))
    patchScenario(store, id, (row) => ({ ...row, monthlyPayment: row.monthlyPayment && paymentOf(row) }));
}

/** Shows an edit of the escrow page, and the figures that follow from it. */
export function updateLoanEscrowCaches(
  store: OptimisticLocalStore,
  { loanId, scenarioId, update: { escrowElection: election, ...update } }: EscrowEdit,
): void {
  const view = store.getAllQueries(api.loanEscrow.get).find(({ value }) => value?.loan._id === loanId)?.value;
  if (scenarioId && election) patchScenario(store, scenarioId, { escrowElection: election });
  if (!view) return;
  const before = housingCostsOf(view);
  const updated = attempt(() => updateLoanHousingCosts(before, update));
  // The backend refuses it by the same rules, and says why.
  if ("fault" in updated) return;
  const costs = updated.result;
  const { annualPropertyTaxAmountCents: tax, annualInsuranceAmountCents: insurance } = costs;
  const isOtherAmount = tax !== before.annualPropertyTaxAmountCents || insurance !== before.annualInsuranceAmountCents;

  if (Object.keys(update).length > 0) patchLoan(store, loanId, { housingCosts: costs as never });
  if (isOtherAmount && view.loan.subjectPropertyId)
    patchProperty(store, view.loan.subjectPropertyId, {
      annualPropertyTaxes: centsToDollars(tax),
      annualHoi: centsToDollars(insurance),
    });
  for (const { args, value } of store.getAllQueries(api.loanFees.working)) {
    if (!value || value.loanId !== loanId || value.summary.cashToCloseAmountCents === null) continue;
    const elected = value.scenarioId === scenarioId ? election : undefined;
    if (isOtherAmount || elected) store.setQuery(api.loanFees.working, args, workingWith(value, view, costs, elected));
  }
  if (isOtherAmount) showPayments(store, view, costs);
}
