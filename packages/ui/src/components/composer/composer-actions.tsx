import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import { type ComponentProps } from "react";
import { cn } from "../../lib/parts/cn";
import { createPart, type PartProps, type Styled } from "../../lib/parts/create-part";
import { handOverFocus } from "../../lib/focus/hand-over-focus";
import { leaveFocus } from "../../lib/pointer/double-click";
import { useComposerEditorContext } from "./context";

/** Buttons of the composer. Beside a single line they stand at its ends. */
export const ComposerActions = createPart(
  "ComposerActions",
  "div",
  "composer-actions",
  "flex items-center gap-1 p-(--composer-padding) pt-0 in-data-multiline:col-span-full [[data-layout=adaptive]:not([data-multiline])>&]:contents",
);

const Group = createPart(
  "ComposerActionGroup",
  "div",
  "composer-action-group",
  "flex items-center gap-1 data-[align=end]:ms-auto [[data-layout=adaptive]:not([data-multiline])>[data-slot=composer-actions]>&]:row-start-1 [[data-layout=adaptive]:not([data-multiline])>[data-slot=composer-actions]>&]:p-1 [[data-layout=adaptive]:not([data-multiline])>[data-slot=composer-actions]>&[data-align=end]]:col-start-3 [[data-layout=adaptive]:not([data-multiline])>[data-slot=composer-actions]>&[data-align=start]]:col-start-1",
);

export function ComposerActionGroup({ align = "start", ...props }: PartProps<"div"> & { align?: "start" | "end" }) {
  const aligned = { "data-align": align, ...props };
  return <Group {...aligned} />;
}

export type ComposerSubmitProps = Styled<useRender.ComponentProps<"button">>;

/** Sends the message; off while there is nothing to send. */
export function ComposerSubmit({ disabled, render, className, ...props }: ComposerSubmitProps) {
  const editor = useComposerEditorContext();
  const own: ComponentProps<"button"> = {
    ["data-slot" as string]: "composer-submit",
    disabled: disabled ?? !editor?.canSubmit,
    type: "button",
    className: cn(className),
    onMouseDown: leaveFocus,
    onClick: (event) => {
      if (event.defaultPrevented || disabled) return;
      event.preventDefault();
      editor?.submit();
      const composer = event.currentTarget.closest("[data-slot=composer]");
      handOverFocus(event.currentTarget, composer?.querySelector("[data-slot=composer-input]"));
    },
  };
  return useRender({ defaultTagName: "button", render, props: mergeProps<"button">(own, props) });
}
