import { Field as FieldPrimitive } from "@base-ui/react/field";
import { Radio } from "@base-ui/react/radio";
import { RadioGroup } from "@base-ui/react/radio-group";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { segmentedControlItemVariants, segmentedControlRootClassName } from "@velto/ui/components/segmented-control";
import { cn } from "@velto/ui/lib/cn";
import type { ReactNode } from "react";
import { useFieldBinding } from "./binding";

export type SegmentedControlFieldProps = {
  items: readonly { label: ReactNode; value: string }[];
  /** For screen readers; the segments speak for themselves. */
  label: string;
};

export function SegmentedControlField({ items, label }: SegmentedControlFieldProps) {
  const { value, change, root } = useFieldBinding<string>();
  return (
    <Field {...root}>
      <FieldLabel className="sr-only">{label}</FieldLabel>
      <RadioGroup
        aria-label={label}
        className={cn(segmentedControlRootClassName, "w-full")}
        value={value}
        onValueChange={(next) => change(next)}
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
    </Field>
  );
}
