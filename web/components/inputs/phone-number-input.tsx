import { Input, type InputProps } from "@velto/ui/components/input";
import { parseAnyPhone } from "@velto/utils/phone";
import { type ClipboardEvent, useState } from "react";
import { formatPhone, pastePhone, type PhoneText, typePhone } from "@/components/form/phone-text";

const MAXIMUM_LENGTH = "(216) 555-0123".length;

export type PhoneNumberInputProps = Omit<InputProps, "maxLength" | "onChange" | "onValueChange" | "type" | "value"> & {
  value?: string | null;
  /** Told only what the member typed: a whole number in its storing form, nothing once the field is empty. */
  onChange?: (value: string | undefined) => void;
};

/** A number that can't be read stays as it was stored. */
function showPhone(value: string): string {
  const number = parseAnyPhone(value)?.e164 ?? value;
  return number.startsWith("+1") && number.length === 12 ? formatPhone(number) : number;
}

/** Numbers of other countries are left as typed: grouping them like ours would spoil them. */
function typeAnyPhone(text: string, previous: string): PhoneText {
  const isForeign = text.startsWith("+") && !text.startsWith("+1");
  return isForeign ? { shown: text, stored: parseAnyPhone(text)?.e164 ?? text } : typePhone(text, previous);
}

export function PhoneNumberInput({ value, onChange, ...props }: PhoneNumberInputProps) {
  const stored = value?.trim() ? value : "";
  const [typed, setTyped] = useState<PhoneText>({ shown: "", stored: "" });
  const shown = typed.stored === stored ? typed.shown : showPhone(stored);

  const take = (next: PhoneText) => {
    setTyped(next);
    onChange?.(next.stored || undefined);
  };
  const handlePaste = (event: ClipboardEvent<HTMLInputElement>) => {
    const pasted = pastePhone(event.clipboardData.getData("text"), MAXIMUM_LENGTH);
    if (!pasted) return;
    event.preventDefault();
    take(pasted);
  };
  return (
    <Input
      inputMode="tel"
      autoComplete="tel"
      onPaste={handlePaste}
      {...props}
      type="text"
      maxLength={MAXIMUM_LENGTH}
      value={shown}
      onChange={(event) => take(typeAnyPhone(event.target.value, shown))}
    />
  );
}
