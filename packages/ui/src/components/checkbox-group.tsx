import { CheckboxGroup as CheckboxGroupPrimitive } from "@base-ui/react/checkbox-group";
import { dressPart } from "../lib/parts/create-part";

/** Reports the names of the ticked checkboxes inside. */
export const CheckboxGroup = dressPart(
  "CheckboxGroup",
  CheckboxGroupPrimitive,
  "checkbox-group",
  "flex flex-col items-start gap-3",
);
