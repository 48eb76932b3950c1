import { Toggle } from "@base-ui/react/toggle";
import { ToggleGroup } from "@base-ui/react/toggle-group";
import { segmentedControlItemVariants, segmentedControlRootClassName } from "@velto/ui/components/segmented-control";

interface SegmentedToggleProps<Value extends string> {
  /** For screen readers. */
  label: string;
  items: readonly { label: string; value: Value }[];
  /** Undefined until the member has chosen. */
  value: Value | undefined;
  onValueChange: (value: Value) => void;
}

/** One of a few options outside a form. In a field with a label use `SegmentedChoice`. */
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
    // Pressing the chosen segment reports that none is left, which is ignored.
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
