import { Field, FieldLabel } from "@velto/ui/components/field";
import { Input, type InputProps } from "@velto/ui/components/input";
import { useRef, useState } from "react";

interface TypedTextProps extends Omit<InputProps, "value" | "defaultValue" | "onValueChange" | "onValueCommitted"> {
  label: string;
  value: string | undefined;
  /** Called at each keystroke; resolves to whether the text was stored. */
  onSave: (text: string) => Promise<boolean>;
}

/**
 * A text that is saved letter by letter. While the member types, and after a refusal, it keeps the typed text;
 * otherwise it follows the stored text, also when a colleague changes it.
 */
export function TypedText({ label, value = "", onSave, className, ...props }: TypedTextProps) {
  const [draft, setDraft] = useState<string>();
  const edit = useRef({ latest: 0, stored: 0, isFocused: false });

  const follow = () => {
    const { latest, stored, isFocused } = edit.current;
    if (latest === stored && !isFocused) setDraft(undefined);
  };
  const change = async (text: string) => {
    setDraft(text);
    const current = (edit.current.latest += 1);
    if (!(await onSave(text))) return;
    edit.current.stored = Math.max(edit.current.stored, current);
    follow();
  };
  return (
    <Field className={className}>
      <FieldLabel>{label}</FieldLabel>
      <Input
        {...props}
        value={draft ?? value}
        onValueChange={(text) => void change(text)}
        onFocus={() => {
          edit.current.isFocused = true;
        }}
        onBlur={() => {
          edit.current.isFocused = false;
          follow();
        }}
      />
    </Field>
  );
}
