import { Field, FieldDescription, FieldLabel, HorizontalField, HorizontalFieldText } from "@velto/ui/components/field";
import {
  NumberFieldDecrement,
  NumberFieldGroup,
  NumberFieldIncrement,
  NumberFieldInput,
  NumberField as NumberFieldRoot,
} from "@velto/ui/components/number-field";
import { cn } from "@velto/ui/lib/parts/cn";
import { type ComponentProps, type ReactNode, useEffect, useEffectEvent } from "react";
import { FieldErrors, useFieldBinding } from "./binding";

export type NumberFieldProps = Omit<
  ComponentProps<typeof NumberFieldRoot>,
  "children" | "defaultValue" | "hideRefusal" | "onRefusalChange" | "onValueChange" | "value"
> & {
  /** Also names the step buttons. */
  label: string;
  description?: ReactNode;
  placeholder?: string;
};

export function NumberField({ className, label, description, placeholder, ...props }: NumberFieldProps) {
  const { root } = useFieldBinding<number | null>();
  return (
    <Field {...root} className={className}>
      <FieldLabel>{label}</FieldLabel>
      <Stepper {...props} label={label} placeholder={placeholder} />
      {description && <FieldDescription>{description}</FieldDescription>}
      <FieldErrors />
    </Field>
  );
}

/** The same field with label and description on the left and a narrow control on the right. */
export function HorizontalNumberField({ className, label, description, placeholder, ...props }: NumberFieldProps) {
  const { root } = useFieldBinding<number | null>();
  return (
    <HorizontalField {...root} disabled={props.disabled} className={className}>
      <HorizontalFieldText>
        <FieldLabel>{label}</FieldLabel>
        {description && <FieldDescription>{description}</FieldDescription>}
        <FieldErrors />
      </HorizontalFieldText>
      <Stepper {...props} label={label} placeholder={placeholder} className="w-45" />
    </HorizontalField>
  );
}

function Stepper({ label, placeholder, className, ...props }: Omit<NumberFieldProps, "description">) {
  const { value, change, blur, refuse } = useFieldBinding<number | null>();
  const forget = useEffectEvent(() => refuse(undefined));
  useEffect(() => () => forget(), []);
  return (
    <NumberFieldRoot
      {...props}
      className={cn(className)}
      value={value}
      onValueChange={change}
      onRefusalChange={refuse}
      hideRefusal
    >
      <NumberFieldGroup>
        <NumberFieldDecrement aria-label={`Decrease ${label}`} />
        <NumberFieldInput placeholder={placeholder} onBlur={blur} />
        <NumberFieldIncrement aria-label={`Increase ${label}`} />
      </NumberFieldGroup>
    </NumberFieldRoot>
  );
}
