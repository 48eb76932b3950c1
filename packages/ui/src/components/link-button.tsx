import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import { cn } from "../lib/parts/cn";
import type { PartProps } from "../lib/parts/create-part";
import { safeHref } from "../lib/text/safe-href";
import { type ButtonVariants, buttonVariants } from "./button";

export type LinkButtonProps = PartProps<"a"> & ButtonVariants;

/** A link that looks like a button; screens give the router's own link as `render`. */
export function LinkButton({ render, className, size, variant, href, ...props }: LinkButtonProps) {
  const own = {
    className: cn(buttonVariants({ size, variant, className }), "cursor-default"),
    ...(href !== undefined && { href: safeHref(href) }),
  };
  return useRender({
    defaultTagName: "a",
    render,
    state: { slot: "button" },
    props: mergeProps<"a">(own, props),
  });
}
