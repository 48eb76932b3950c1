import { FieldError } from "@velto/ui/components/field";
import { useFieldContext } from "@/components/form/contexts";
import { formatFieldErrors } from "@/components/form/format-field-errors";

/** The bound field, with the properties for the field's root part. */
export function useFieldBinding<Value>() {
  const field = useFieldContext<Value>();
  const { isValid, isDirty, isTouched } = field.state.meta;
  return {
    value: field.state.value,
    change: (value: Value) => field.handleChange(value),
    blur: () => field.handleBlur(),
    /** Keeps the form from being sent while the control shows a text that can't be read. */
    refuse: (refusal: string | undefined) => field.setErrorMap({ onBlur: refusal }),
    root: { name: field.name, invalid: !isValid, dirty: isDirty, touched: isTouched },
  };
}

/** The field's errors, shown as soon as the form has any. */
export function FieldErrors() {
  const { isValid, errors, errorMap } = useFieldContext().state.meta;
  // Unreadable text also counts as empty; only the reading error is shown.
  const told = errorMap.onBlur ? [errorMap.onBlur] : errors;
  return <FieldError match={!isValid}>{formatFieldErrors(told)}</FieldError>;
}
