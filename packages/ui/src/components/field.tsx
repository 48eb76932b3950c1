import { Field as FieldPrimitive } from "@base-ui/react/field";
import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";
import { dressPart, type Styled } from "../lib/parts/create-part";

/** A label, a control, a description and an error, tied together. */
export const Field = dressPart("Field", FieldPrimitive.Root, "field", "group/field flex flex-col items-start gap-2");

/** Text on the left, the control on the right. */
export function HorizontalField({ className, ...props }: Styled<FieldPrimitive.Root.Props>) {
  return (
    <FieldPrimitive.Root
      data-slot="field"
      className={cn(
        className,
        "group/field grid w-full grid-cols-[1fr_auto] items-center gap-2 **:data-[slot=combobox-trigger]:min-w-45 **:data-[slot=field-description]:text-balance **:data-[slot=input-control]:min-w-45",
      )}
      {...props}
    />
  );
}

export function HorizontalFieldText({ className, ...props }: ComponentProps<"div">) {
  return <div className={cn(className, "flex flex-col gap-1")} {...props} />;
}

/** The star shows by itself while the field holds a required control. */
export function FieldLabel({ className, children, ...props }: Styled<FieldPrimitive.Label.Props>) {
  return (
    <FieldPrimitive.Label
      data-slot="field-label"
      className={cn(
        className,
        "inline-flex items-center gap-2 text-sm/4 font-medium text-foreground select-none data-disabled:opacity-64",
      )}
      {...props}
    >
      {children}
      <span
        aria-hidden="true"
        data-slot="field-label-span"
        className="hidden text-destructive-foreground group-has-[:required,[aria-required=true]]/field:inline"
      >
        *
      </span>
    </FieldPrimitive.Label>
  );
}

export const FieldDescription = dressPart(
  "FieldDescription",
  FieldPrimitive.Description,
  "field-description",
  "text-xs text-muted-foreground",
);

/** Shows while `match` is true. */
export const FieldError = dressPart(
  "FieldError",
  FieldPrimitive.Error,
  "field-error",
  "shrink-0 text-xs text-destructive-foreground",
);
