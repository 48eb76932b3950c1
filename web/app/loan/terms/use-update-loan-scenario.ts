import { api } from "@velto/backend/convex/_generated/api";
import { dollarsToCents } from "@velto/utils/money";
import { useMutation } from "convex/react";
import { optimistic } from "@/lib/data/optimistic";
import { sendEdit, baseValuesOf } from "@/lib/data/send-edit";
import type { LoanScenario } from "@/lib/records/loan-file-records";
import { type PricingUpdate, updatePricingInputCaches, updateScenarioCaches } from "./scenario-caches";
import { type ScenarioFormInput, scenarioFormPatch } from "./scenario-form";

const showTerms = optimistic(updateScenarioCaches);
const showPricing = optimistic(updatePricingInputCaches);

/**
 * Saves what the controls of a scenario send. Fails like the mutations behind it: the screen that calls it says so. Give it
 * the scenarios that the screen shows.
 */
export function useUpdateLoanScenario(scenarios: readonly LoanScenario[]) {
  const updateTerms = useMutation(api.loanScenarios.update).withOptimisticUpdate(showTerms);
  const updatePricing = useMutation(api.loanScenarioPricing.update).withOptimisticUpdate(showPricing);
  const updateLoanSetup = async ({ id, update }: { id: string; update: ScenarioFormInput }): Promise<void> => {
    const scenario = scenarios.find(({ _id }) => _id === id);
    if (!scenario) throw new Error("Scenario is unavailable");
    const terms = scenarioFormPatch(scenario, update);
    const pricing = pricingPatch(update);
    await Promise.all([
      Object.keys(terms).length > 0 &&
        sendEdit(updateTerms, { scenarioId: id, update: terms }, baseValuesOf(scenario, terms)),
      Object.keys(pricing).length > 0 &&
        sendEdit(updatePricing, { scenarioId: id, update: pricing }, baseValuesOf(scenario.pricing ?? {}, pricing)),
    ]);
  };
  return { updateLoanSetup };
}

const pricingPatch = ({ collectedPoints, lenderCredit, lockPeriodDays }: ScenarioFormInput): PricingUpdate => ({
  ...(collectedPoints !== undefined && { collectedPointsPercent: collectedPoints }),
  ...(lenderCredit !== undefined && { lenderCreditAmountCents: dollarsToCents(lenderCredit) }),
  ...(lockPeriodDays !== undefined && { pricingPeriodDays: lockPeriodDays }),
});
