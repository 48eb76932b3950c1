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
  /**
   * Called at each keystroke: with a complete number in its stored form, otherwise with the text, and with undefined
   * once the field is empty.
   */
  onChange?: (value: string | undefined) => void;
  /**
   * Called once, when the edit ends: with a complete number in its stored form, or undefined. May resolve to whether it
   * was stored.
   */
  onValueCommitted?: (value: string | undefined) => Promise<boolean> | void;
};

/** A phone number outside a form. A stored text that is no phone number is shown as it is. */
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
