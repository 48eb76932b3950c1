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

/** One of a few options, as segments over the full width of a form field. */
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
        // Without its own item each segment would be named after the whole field.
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
