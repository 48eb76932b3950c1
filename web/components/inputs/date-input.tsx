import { Input, type InputProps } from "@velto/ui/components/input";
import { type DateTextOptions, useDateText } from "./use-date-text";

type DateInputProps = Omit<InputProps, "value" | "type" | "onValueChange" | "onValueCommitted"> & DateTextOptions;

/** A date that is typed or pasted, without a calendar: for forms and narrow places. */
export function DateInput({ value, onValueChange, onValueCommitted, ...props }: DateInputProps) {
  const { inputProps, refusal } = useDateText({ value, onValueChange, onValueCommitted });
  return <Input title={refusal} {...inputProps} {...props} />;
}
