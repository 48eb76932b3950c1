import { Field, FieldDescription, FieldLabel } from "@velto/ui/components/field";
import type { InputProps } from "@velto/ui/components/input";
import { InputGroup, InputGroupAddon, InputGroupInput } from "@velto/ui/components/input-group";
import { isCharacter } from "@velto/ui/lib/is-character";
import type { KeyboardEvent, ReactNode } from "react";
import { FieldErrors, useFieldBinding } from "./binding";

export type TextFieldProps = Omit<InputProps, "value" | "onChange" | "onValueChange"> & {
  label: ReactNode;
  labelClassName?: string;
  /** Stands at the end, inside the frame. */
  addonRight?: ReactNode;
  description?: ReactNode;
  /** How the stored text is shown; what is typed is stored as it is. */
  formatValue?: (value: string) => string;
};

/** The Tab key stops at a field's button first. Whoever goes on typing means the field after it. */
function typeIntoNext(event: KeyboardEvent): void {
  if (!isCharacter(event) || event.key === " " || !(event.target instanceof HTMLButtonElement)) return;
  const controls = [...(event.target.form?.elements ?? [])];
  const next = controls.slice(controls.indexOf(event.target) + 1).find((control) => control.matches("input"));
  // The letter itself arrives there, too.
  if (next instanceof HTMLInputElement) next.focus();
}

export function TextField({
  className,
  label,
  labelClassName,
  addonRight,
  description,
  formatValue,
  ...props
}: TextFieldProps) {
  const { value, change, blur, root } = useFieldBinding<string>();
  return (
    <Field {...root} className={className}>
      <FieldLabel className={labelClassName}>{label}</FieldLabel>
      <InputGroup>
        <InputGroupInput
          {...props}
          value={formatValue ? formatValue(value) : value}
          onChange={(event) => change(event.target.value)}
          onBlur={blur}
        />
        {addonRight && (
          <InputGroupAddon align="inline-end" onKeyDown={typeIntoNext}>
            {addonRight}
          </InputGroupAddon>
        )}
      </InputGroup>
      {description && <FieldDescription>{description}</FieldDescription>}
      <FieldErrors />
    </Field>
  );
}
