import { mergeProps } from "@base-ui/react/merge-props";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { Input, type InputProps } from "@velto/ui/components/input";
import { Refusal } from "@velto/ui/components/refusal";
import { type ReactNode, useId } from "react";
import { PHONE_LENGTH } from "@/components/form/phone-text";
import { usePhoneText } from "@/components/form/use-phone-text";
import { FieldErrors, useFieldBinding } from "./binding";

export type PhoneFieldProps = Omit<
  InputProps,
  "value" | "onChange" | "onValueChange" | "onValueCommitted" | "maxLength"
> & {
  label: ReactNode;
};

/** The form stores an unfinished number as typed. A hint says so, but doesn't keep the form from being sent. */
export function PhoneField({ label, className, ...props }: PhoneFieldProps) {
  const { value, change, blur, root } = useFieldBinding<string>();
  const { inputProps, refusal } = usePhoneText({ value, onValueChange: change });
  const refusalId = useId();
  return (
    <Field {...root} className={className}>
      <FieldLabel>{label}</FieldLabel>
      <Input
        type="tel"
        aria-describedby={refusal && refusalId}
        {...mergeProps<typeof Input>(inputProps, { onBlur: blur }, props)}
        maxLength={PHONE_LENGTH}
      />
      <Refusal id={refusalId}>{refusal}</Refusal>
      <FieldErrors />
    </Field>
  );
}
