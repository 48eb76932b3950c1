import { Field, FieldLabel } from "@velto/ui/components/field";
import { Input, type InputProps } from "@velto/ui/components/input";
import { type ClipboardEvent, type ReactNode, useState } from "react";
import { formatPhone, pastePhone, type PhoneText, typePhone } from "@/components/form/phone-text";
import { FieldErrors, useFieldBinding } from "./binding";

const MAXIMUM_LENGTH = "(216) 555-0123".length;

export type PhoneFieldProps = Omit<InputProps, "value" | "onChange" | "onValueChange" | "maxLength"> & {
  label: ReactNode;
};

export function PhoneField({ label, className, ...props }: PhoneFieldProps) {
  const { value, change, blur, root } = useFieldBinding<string>();
  const [typed, setTyped] = useState<PhoneText>({ shown: formatPhone(value), stored: value });
  // The form may have taken another number meanwhile, such as by a reset.
  const shown = typed.stored === value ? typed.shown : formatPhone(value);

  const take = (next: PhoneText) => {
    setTyped(next);
    change(next.stored);
  };
  const handlePaste = (event: ClipboardEvent<HTMLInputElement>) => {
    const pasted = pastePhone(event.clipboardData.getData("text"), MAXIMUM_LENGTH);
    if (!pasted) return;
    event.preventDefault();
    take(pasted);
  };
  return (
    <Field {...root} className={className}>
      <FieldLabel>{label}</FieldLabel>
      <Input
        type="tel"
        {...props}
        maxLength={MAXIMUM_LENGTH}
        value={shown}
        onChange={(event) => take(typePhone(event.target.value, shown))}
        onPaste={handlePaste}
        onBlur={blur}
      />
      <FieldErrors />
    </Field>
  );
}
