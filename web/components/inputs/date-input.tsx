import { Input, type InputProps } from "@velto/ui/components/input";
import { type DateTextOptions, useDateText } from "./use-date-text";

type DateInputProps = Omit<InputProps, "value" | "type" | "onValueChange" | "onValueCommitted"> & DateTextOptions;

/** A date to type or to paste, for forms and small places: without a calendar. */
export function DateInput({ value, onValueChange, onValueCommitted, ...props }: DateInputProps) {
  const { inputProps, refusal } = useDateText({ value, onValueChange, onValueCommitted });
  return <Input title={refusal} {...inputProps} {...props} />;
}
