import { Separator as SeparatorPrimitive } from "@base-ui/react/separator";
import { cn } from "../lib/parts/cn";
import type { Styled } from "../lib/parts/create-part";

/** A hairline between blocks or controls. */
export function Separator({ className, orientation = "horizontal", ...props }: Styled<SeparatorPrimitive.Props>) {
  return (
    <SeparatorPrimitive
      data-slot="separator"
      orientation={orientation}
      className={cn(
        "shrink-0 bg-border data-[orientation=horizontal]:h-px data-[orientation=horizontal]:w-full data-[orientation=vertical]:w-px data-[orientation=vertical]:not-[[class*='_h-']]:self-stretch",
        className,
      )}
      {...props}
    />
  );
}
