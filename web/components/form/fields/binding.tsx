import { FieldError } from "@velto/ui/components/field";
import { useFieldContext } from "@/components/form/contexts";
import { formatFieldErrors } from "@/components/form/format-field-errors";

/** The bound field, with what its root part carries. */
export function useFieldBinding<Value>() {
  const field = useFieldContext<Value>();
  const { isValid, isDirty, isTouched } = field.state.meta;
  return {
    value: field.state.value,
    change: (value: Value) => field.handleChange(value),
    blur: () => field.handleBlur(),
    /** Holds the form back while the control shows a text that can't be read; nothing lets it go again. */
    refuse: (refusal: string | undefined) => field.setErrorMap({ onBlur: refusal }),
    root: { name: field.name, invalid: !isValid, dirty: isDirty, touched: isTouched },
  };
}

/** Shows while the form holds errors for the field, touched or not. */
export function FieldErrors() {
  const { isValid, errors, errorMap } = useFieldContext().state.meta;
  // What can't be read counts as empty as well, and isn't.
  const told = errorMap.onBlur ? [errorMap.onBlur] : errors;
  return <FieldError match={!isValid}>{formatFieldErrors(told)}</FieldError>;
}
