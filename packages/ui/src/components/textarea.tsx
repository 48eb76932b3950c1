import { Field as FieldPrimitive } from "@base-ui/react/field";
import { mergeProps } from "@base-ui/react/merge-props";
import type { ComponentProps, FocusEvent } from "react";
import { useCommittedText } from "../hooks/use-committed-text";
import { cn } from "../lib/parts/cn";
import { FRAME } from "./input";

const SIZES = {
  sm: "min-h-16.5 px-[9px] py-[5px]",
  default: "min-h-17.5 px-[11px] py-[7px]",
  lg: "min-h-18.5 px-[11px] py-[9px]",
};

export type TextareaProps = Omit<ComponentProps<"textarea">, "value" | "defaultValue"> & {
  /** Least height and inner spacing. */
  size?: keyof typeof SIZES;
  /** Without a frame, for use inside an input group. */
  unstyled?: boolean;
  value?: string;
  defaultValue?: string;
  /** Told once, when the member leaves the text: for what is stored. */
  onValueCommitted?: (value: string) => void;
};

/** Puts the caret behind a text that is there already; the browser would put it before. */
function beginAtEnd({ currentTarget: field }: FocusEvent<HTMLTextAreaElement>) {
  const { length } = field.value;
  if (field.dataset["begun"] === undefined && field.selectionEnd === 0) field.setSelectionRange(length, length);
  field.dataset["begun"] = "";
}

/** A text control that grows with its content. `className` goes to the frame. */
export function Textarea({
  className,
  size = "default",
  unstyled = false,
  defaultValue,
  disabled,
  id,
  name,
  value,
  ref,
  onValueCommitted,
  ...props
}: TextareaProps) {
  const edit = useCommittedText(onValueCommitted);
  return (
    <span data-slot="textarea-control" data-size={size} className={cn(!unstyled && FRAME, className) || undefined}>
      <FieldPrimitive.Control
        {...{ defaultValue, disabled, id, name, value }}
        ref={ref as ComponentProps<typeof FieldPrimitive.Control>["ref"]}
        render={(control) => (
          <textarea
            {...mergeProps<"textarea">(
              control as ComponentProps<"textarea">,
              edit,
              { onFocus: beginAtEnd },
              {
                ...props,
                className: cn("field-sizing-content w-full resize-none rounded-[inherit] outline-none", SIZES[size]),
                ["data-slot" as string]: "textarea",
              },
            )}
          />
        )}
      />
    </span>
  );
}
