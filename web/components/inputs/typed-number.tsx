import { NumberInput, type NumberInputProps } from "@velto/ui/components/number-input";
import { useState } from "react";

/**
 * A number that saves as it is typed. A refused save brings the old value back: until the field is left, what is typed
 * stays all the same, or the next digit would join an amount that nobody entered.
 */
export function TypedNumber({ value, onValueChange, onValueCommitted, ...props }: NumberInputProps) {
  const [typed, setTyped] = useState<{ value: number | null }>();
  return (
    <NumberInput
      {...props}
      value={typed ? typed.value : value}
      onValueChange={(next) => {
        setTyped({ value: next });
        onValueChange?.(next);
      }}
      onValueCommitted={(next) => {
        setTyped(undefined);
        return onValueCommitted?.(next);
      }}
    />
  );
}
