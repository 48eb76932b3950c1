import { Button } from "@velto/ui/components/button";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import type { ComponentProps } from "react";
import { flushSync } from "react-dom";

interface AddConditionProps extends Omit<ComponentProps<typeof Button>, "onClick"> {
  onAdd: () => void;
}

/** The button for the first condition. The new condition replaces it, and its field is chosen next. */
export const AddCondition = ({ onAdd, ...props }: AddConditionProps) => (
  <Button
    variant="ghost"
    onClick={({ currentTarget }) => {
      const form = currentTarget.closest("form");
      flushSync(onAdd);
      form?.querySelector<HTMLElement>("[data-slot=loan-condition] button")?.focus();
    }}
    {...props}
  >
    <Plus /> Add Condition
  </Button>
);
