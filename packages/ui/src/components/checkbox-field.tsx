import { type ReactNode, useId } from "react";
import { cn } from "../lib/parts/cn";
import { Checkbox, type CheckboxProps } from "./checkbox";

export type CheckboxFieldProps = Omit<CheckboxProps, "children"> & { label: ReactNode; description?: ReactNode };

/** A bordered row that ticks its box wherever it is pressed. */
export function CheckboxField({ label, description, className, disabled, ...props }: CheckboxFieldProps) {
  // Named by hand: a field around several boxes would give its own name to each.
  const textId = useId();
  return (
    <label
      data-slot="checkbox-field"
      data-disabled={disabled ? "" : undefined}
      className={cn(
        "flex items-start gap-3 rounded-xl border px-4 py-3 text-sm select-none hover:bg-accent has-data-checked:border-border-strong data-disabled:pointer-events-none data-disabled:opacity-64",
        className,
      )}
    >
      <Checkbox aria-labelledby={textId} disabled={disabled} className="mt-[3px]" {...props} />
      <span id={textId} className="flex min-w-0 flex-col">
        <span className="font-medium">{label}</span>
        {description && <span className="text-muted-foreground">{description}</span>}
      </span>
    </label>
  );
}
