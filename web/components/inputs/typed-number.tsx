import { NumberInput, type NumberInputProps } from "@velto/ui/components/number-input";
import { useState } from "react";

/**
 * A number that is saved while the member types. A refused save restores the old value in the cache, but the field
 * keeps the typed text until the member leaves it: otherwise the next digit would join an amount that nobody typed.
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
