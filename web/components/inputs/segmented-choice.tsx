import { Field as FieldPrimitive } from "@base-ui/react/field";
import { Radio } from "@base-ui/react/radio";
import { RadioGroup } from "@base-ui/react/radio-group";
import { segmentedControlItemVariants, segmentedControlRootClassName } from "@velto/ui/components/segmented-control";
import { cn } from "@velto/ui/lib/parts/cn";
import type { ReactNode } from "react";

export interface SegmentedChoiceProps<Value extends string> {
  /** For screen readers. */
  label: string;
  items: readonly { label: ReactNode; value: Value }[];
  value: Value;
  onValueChange: (value: Value) => void;
  disabled?: boolean;
}

/** One of a few, over the whole width. It stands in a field. */
export function SegmentedChoice<Value extends string>({
  label,
  items,
  value,
  onValueChange,
  disabled,
}: SegmentedChoiceProps<Value>) {
  return (
    <RadioGroup
      aria-label={label}
      className={cn(segmentedControlRootClassName, "w-full")}
      disabled={disabled}
      value={value}
      onValueChange={(next) => onValueChange(next as Value)}
    >
      {items.map((item) => (
        // An item of its own, or each segment would bear the name of the whole field.
        <FieldPrimitive.Item key={item.value} className="contents">
          <Radio.Root
            value={item.value}
            className={segmentedControlItemVariants({ state: "checked", className: "flex-1" })}
          >
            {item.label}
          </Radio.Root>
        </FieldPrimitive.Item>
      ))}
    </RadioGroup>
  );
}
