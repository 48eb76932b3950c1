import { api } from "@velto/backend/convex/_generated/api";
import { useIsMounted } from "@velto/ui/hooks/use-is-mounted";
import { useState } from "react";
import { enteredWords } from "@/lib/data/entered-words";
import { useFastQuery } from "@/lib/data/queries";
import { failureSentence } from "@/lib/data/readable-error";
import { recordName } from "@/lib/data/record-name";
import { showFailure } from "@/lib/data/show-failure";
import { useNewest } from "@/lib/data/use-newest";
import { type ScenarioForm, type ScenarioFormInput, scenarioForForm } from "./scenario-form";
import { useUpdateLoanScenario } from "./use-update-loan-scenario";

const ADVICE = {
  mortgage: "Couldn’t save these terms. Try again.",
  pricing: "Couldn’t save this rate. Select a rate to try again.",
  amortization: "Couldn’t save these terms. Try again.",
  penalty: "Couldn’t save these terms. Try again.",
};
type TermsRegion = keyof typeof ADVICE;

/** By then a loan that was handed over, or a scenario that was removed, has taken the page away. */
const UNTIL_PAGE_GOES = 1500;

/** Amounts are told as such, beside months, days, points and rates. */
const withCents = (input: object): object =>
  Object.fromEntries(
    Object.entries(input).map(([name, value]: [string, unknown]) =>
      typeof value === "number" && !/(Months|Days|Points|Percent)$/.test(name)
        ? [`${name}Cents`, value * 100]
        : [name, value],
    ),
  );

export interface Terms {
  scenario: ScenarioForm;
  /** Stores what a control of the region sends. False when it was refused, which the region then says. */
  save: (region: TermsRegion, input: ScenarioFormInput) => Promise<boolean>;
  /** The same for what isn't sent as a form field. `input` is what the member chose, by names of its own. */
  follow: (region: TermsRegion, saving: Promise<unknown>, input: object) => Promise<boolean>;
  faults: { readonly [Region in TermsRegion]?: string };
}

/** One scenario as the terms page edits it; nothing when the loan has no such scenario. */
export function useTerms(scenarioId: string): Terms | undefined {
  const scenarios = useFastQuery(api.loanScenarios.list);
  const { updateLoanSetup } = useUpdateLoanScenario(scenarios);
  const [faults, setFaults] = useState<Terms["faults"]>({});
  const followNewest = useNewest();
  const isShown = useIsMounted();
  const scenario = scenarios.find(({ _id }) => _id === scenarioId);
  if (!scenario) return undefined;
  /** The reason stands beside the fields. Without them nobody would hear that the terms weren't stored. */
  const tellElsewhere = (saving: Promise<unknown>, input: object) => {
    const of = recordName(scenario);
    saving.catch((error: unknown) =>
      setTimeout(() => {
        if (isShown.current) return;
        const values = { [`${scenarioId} ${Object.keys(input).join(" ")}`]: enteredWords(withCents(input)) };
        showFailure({ title: "Unable to Save Terms" }, error, undefined, values, { of });
      }, UNTIL_PAGE_GOES),
    );
  };
  const follow: Terms["follow"] = async (region, saving, input) => {
    tellElsewhere(saving, input);
    setFaults((known) => ({ ...known, [region]: undefined }));
    const tell = (error: unknown) =>
      setFaults((known) => ({ ...known, [region]: failureSentence(error, ADVICE[region]) }));
    followNewest(saving, tell, Object.keys(input).join(" "));
    try {
      await saving;
      return true;
    } catch {
      return false;
    }
  };
  return {
    scenario: scenarioForForm(scenario),
    save: (region, input) => follow(region, updateLoanSetup({ id: scenarioId, update: input }), input),
    follow,
    faults,
  };
}
