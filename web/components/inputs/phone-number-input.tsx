import { mergeProps } from "@base-ui/react/merge-props";
import { Input, type InputProps } from "@velto/ui/components/input";
import { Refusal } from "@velto/ui/components/refusal";
import { useId } from "react";
import { PHONE_LENGTH } from "@/components/form/phone-text";
import { usePhoneText } from "@/components/form/use-phone-text";

export type PhoneNumberInputProps = Omit<
  InputProps,
  "maxLength" | "onChange" | "onValueChange" | "onValueCommitted" | "type" | "value"
> & {
  value?: string | null;
  /** Told at each keystroke: a whole number in its storing form, else the text; nothing once the field is empty. */
  onChange?: (value: string | undefined) => void;
  /**
   * Told once, when the edit ends: a whole number in its storing form, or nothing. For what is stored; may promise
   * whether it was.
   */
  onValueCommitted?: (value: string | undefined) => Promise<boolean> | void;
};

/** A phone number that stands outside a form. A stored text that is no number is shown as it is. */
export function PhoneNumberInput({ value, onChange, onValueCommitted, ...props }: PhoneNumberInputProps) {
  const { inputProps, refusal } = usePhoneText({
    value: value?.trim() ? value : "",
    onValueChange: onChange && ((next) => onChange(next || undefined)),
    onValueCommitted: (next) => onValueCommitted?.(next || undefined),
  });
  const refusalId = useId();
  return (
    <>
      <Input
        inputMode="tel"
        autoComplete="tel"
        aria-invalid={refusal ? true : undefined}
        aria-describedby={refusal && refusalId}
        {...mergeProps<typeof Input>(inputProps, props)}
        type="text"
        maxLength={PHONE_LENGTH}
      />
      <Refusal id={refusalId} className="mt-1">
        {refusal}
      </Refusal>
    </>
  );
}
