import { createFormHookContexts } from "@tanstack/react-form";

// In a file of its own, because the form factory imports the fields, and these import the contexts.
export const { fieldContext, formContext, useFieldContext, useFormContext } = createFormHookContexts();
