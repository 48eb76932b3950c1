import { Toggle } from "@base-ui/react/toggle";
import { ToggleGroup } from "@base-ui/react/toggle-group";
import { segmentedControlItemVariants, segmentedControlRootClassName } from "@velto/ui/components/segmented-control";

interface SegmentedToggleProps<Value extends string> {
  /** For screen readers. */
  label: string;
  items: readonly { label: string; value: Value }[];
  /** None is pressed until one is chosen. */
  value: Value | undefined;
  onValueChange: (value: Value) => void;
}

/** One of a few answers that stands by itself. In a field with a label: `SegmentedChoice`. */
export const SegmentedToggle = <Value extends string>({
  label,
  items,
  value,
  onValueChange,
}: SegmentedToggleProps<Value>) => (
  <ToggleGroup
    aria-label={label}
    className={segmentedControlRootClassName}
    value={value === undefined ? [] : [value]}
    // A press on the chosen one reports that none is left.
    onValueChange={([next]) => {
      const chosen = items.find((item) => item.value === next);
      if (chosen) onValueChange(chosen.value);
    }}
  >
    {items.map((item) => (
      <Toggle
        key={item.value}
        value={item.value}
        className={segmentedControlItemVariants({ state: "pressed", size: "sm" })}
      >
        {item.label}
      </Toggle>
    ))}
  </ToggleGroup>
);
