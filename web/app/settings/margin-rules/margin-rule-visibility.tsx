import { ToggleGroup } from "@base-ui/react/toggle-group";
import { Toggle } from "@base-ui/react/toggle";
import { segmentedControlItemVariants, segmentedControlRootClassName } from "@velto/ui/components/segmented-control";
import { Tip, TipCreateHandle, TipPopup, TipTrigger } from "@velto/ui/components/tip";
import { useState } from "react";
import type { NewMarginRule } from "./margin-rule-writes";

type Visibility = NewMarginRule["action"]["loanOfficerVisibility"];

const CHOICES = [
  {
    value: "display_as_adjustment",
    label: "Display as Adjustment",
    tip: "Show this adjustment to team members when it applies to a loan.",
  },
  {
    value: "include_in_base_price",
    label: "Include in Base Price",
    tip: "Mask this adjustment from team members by baking it into the base price.",
  },
] as const;

interface MarginRuleVisibilityProps {
  value: Visibility;
  onValueChange: (value: Visibility) => void;
  disabled?: boolean;
}

/** Whether loan officers see the rule as part of a price, or only the total. */
export function MarginRuleVisibility({ value, onValueChange, disabled }: MarginRuleVisibilityProps) {
  const [handle] = useState(() => TipCreateHandle<string>());
  return (
    <>
      <ToggleGroup
        aria-label="Margin Rule Display"
        className={segmentedControlRootClassName}
        disabled={disabled}
        value={[value]}
        // Pressing the chosen segment reports that none is left, which is ignored.
        onValueChange={([next]) => {
          const choice = CHOICES.find((each) => each.value === next);
          if (choice) onValueChange(choice.value);
        }}
      >
        {CHOICES.map((choice) => (
          <TipTrigger
            key={choice.value}
            handle={handle}
            payload={choice.tip}
            className={segmentedControlItemVariants({ state: "pressed" })}
            render={<Toggle value={choice.value} />}
          >
            {choice.label}
          </TipTrigger>
        ))}
      </ToggleGroup>
      <Tip handle={handle}>
        {({ payload }) => (
          <TipPopup side="bottom" sideOffset={8}>
            {payload}
          </TipPopup>
        )}
      </Tip>
    </>
  );
}
