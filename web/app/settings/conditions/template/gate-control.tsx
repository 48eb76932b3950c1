import { GATE_POLICY_LABELS, type GatePolicy } from "@velto/conditions/model";
import { ChoiceBox } from "@velto/ui/components/choice-box";
import { useId } from "react";

interface GateControlProps {
  value: GatePolicy | undefined;
  disabled: boolean;
  onValueChange: (value: GatePolicy) => void;
}

/** The stage up to which a loan can go on without this condition. */
export function GateControl({ value = "processing", disabled, onValueChange }: GateControlProps) {
  const labelId = useId();
  return (
    <div className="mt-3 flex max-w-xl flex-col gap-2">
      <div id={labelId} className="text-sm font-medium">
        Blocks loan progress until complete
      </div>
      <ChoiceBox.Root<GatePolicy>
        aria-labelledby={labelId}
        direction="horizontal"
        // Lower than usual: the drawing below needs the room.
        className="gap-2! [&_label]:py-2"
        value={value}
        onValueChange={(next) => onValueChange(next)}
      >
        {(Object.keys(GATE_POLICY_LABELS) as GatePolicy[]).map((policy) => (
          <ChoiceBox.Item key={policy} value={policy} disabled={disabled}>
            <ChoiceBox.Label>{GATE_POLICY_LABELS[policy]}</ChoiceBox.Label>
          </ChoiceBox.Item>
        ))}
      </ChoiceBox.Root>
    </div>
  );
}
