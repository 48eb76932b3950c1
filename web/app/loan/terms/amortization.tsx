import { Frame, FramePanel, FrameTitle } from "@velto/ui/components/frame";
import { Label } from "@velto/ui/components/label";
import { Switch, SwitchField } from "@velto/ui/components/switch";
import { ChoiceControl, ControlGrid, NumberControl, RegionFault } from "./controls";
import type { ScenarioFormInput } from "./scenario-form";
import type { Terms } from "./use-terms";

const amortizationTypeItems = [
  { label: "Fixed", value: "fixed" },
  { label: "Adjustable Rate", value: "adjustable" },
] as const;

const MONTHS = { min: 1, step: 12 };

export function Amortization({ terms }: { terms: Terms }) {
  const { scenario, faults } = terms;
  const save = (input: ScenarioFormInput) => terms.save("amortization", input);
  const { rate, interestOnlyMonths = 0 } = scenario;
  /** An emptied term is none: the stored one comes back. */
  const saveMonths =
    (field: "maturityTermMonths" | "amortizationTermMonths" | "armFixedMonths", stored: number | undefined) =>
    (months: number | null) => {
      if (months === null) return Promise.resolve(false);
      return months === stored ? undefined : save({ [field]: months });
    };
  return (
    <Frame id="amortization" aria-label="Amortization">
      <FrameTitle>Amortization</FrameTitle>
      <FramePanel>
        <ControlGrid>
          <ChoiceControl
            label="Type"
            placeholder="Select a rate type…"
            choices={amortizationTypeItems}
            value={rate?.kind}
            onChoose={(rateType) => void save({ rateType })}
          />
          <SwitchField className="self-end pb-1.5">
            <Label>Interest Only</Label>
            <Switch
              aria-label="Interest Only"
              checked={interestOnlyMonths > 0}
              onCheckedChange={(isOn) => void save({ interestOnlyMonths: isOn ? 1 : 0 })}
            />
          </SwitchField>
          <NumberControl
            label="Loan Term (Months)"
            {...MONTHS}
            value={scenario.maturityTermMonths}
            onCommit={saveMonths("maturityTermMonths", scenario.maturityTermMonths)}
          />
          <NumberControl
            label="Amortization (Months)"
            {...MONTHS}
            value={scenario.amortizationTermMonths}
            onCommit={saveMonths("amortizationTermMonths", scenario.amortizationTermMonths)}
          />
          {rate?.kind === "adjustable" && (
            <NumberControl
              label="Initial Fixed ARM Period (Months)"
              {...MONTHS}
              value={rate.firstRateChangeMonths}
              onCommit={saveMonths("armFixedMonths", rate.firstRateChangeMonths)}
            />
          )}
          {interestOnlyMonths > 0 && <InterestOnly terms={terms} months={interestOnlyMonths} save={save} />}
        </ControlGrid>
        <RegionFault>{faults.amortization}</RegionFault>
      </FramePanel>
    </Frame>
  );
}

interface InterestOnlyProps {
  terms: Terms;
  months: number;
  save: (input: ScenarioFormInput) => Promise<boolean>;
}

function InterestOnly({ terms: { scenario }, months, save }: InterestOnlyProps) {
  return (
    <>
      <NumberControl
        label="Interest Only Months"
        value={months}
        // None at all switches it off and takes the field away: that waits until the field is left.
        onValueChange={(typed) => {
          if (typed) void save({ interestOnlyMonths: typed });
        }}
        onCommit={(entered) => (entered ? undefined : save({ interestOnlyMonths: 0 }))}
      />
      <SwitchField className="self-end pb-1.5">
        <Label>Qualify Using P&I</Label>
        <Switch
          aria-label="Qualify Using P&I"
          checked={scenario.qualifyWithPrincipalAndInterest}
          onCheckedChange={(isOn) => void save({ qualifyWithPrincipalAndInterest: isOn })}
        />
      </SwitchField>
    </>
  );
}
