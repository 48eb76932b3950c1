import { createFormHookContexts } from "@tanstack/react-form";

// Apart from the factory, which registers the fields that read these contexts.
export const { fieldContext, formContext, useFieldContext, useFormContext } = createFormHookContexts();
