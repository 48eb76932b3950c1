import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import { cn } from "../lib/parts/cn";
import type { Styled } from "../lib/parts/create-part";

export function Label({ className, render, ...props }: Styled<useRender.ComponentProps<"label">>) {
  return useRender({
    defaultTagName: "label",
    render,
    props: mergeProps<"label">(
      {
        ["data-slot" as string]: "label",
        className: cn("inline-flex items-center gap-2 text-sm/4 font-medium text-foreground select-none", className),
      },
      props,
    ),
  });
}
