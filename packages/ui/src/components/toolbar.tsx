import { Toolbar as ToolbarPrimitive } from "@base-ui/react/toolbar";
import { cn } from "../lib/parts/cn";
import { dressPart, type Styled } from "../lib/parts/create-part";

/** A bar of grouped controls. Its shape stays unless the caller's rules are marked important. */
export function Toolbar({ className, ...props }: Styled<ToolbarPrimitive.Root.Props>) {
  return (
    <ToolbarPrimitive.Root
      data-slot="toolbar"
      className={cn(className, "relative flex gap-2 rounded-xl border bg-card p-1 text-card-foreground")}
      {...props}
    />
  );
}

export const ToolbarButton = dressPart("ToolbarButton", ToolbarPrimitive.Button, "toolbar-button");

export const ToolbarGroup = dressPart(
  "ToolbarGroup",
  ToolbarPrimitive.Group,
  "toolbar-group",
  "flex items-center gap-1",
);

export const ToolbarSeparator = dressPart(
  "ToolbarSeparator",
  ToolbarPrimitive.Separator,
  "toolbar-separator",
  "shrink-0 bg-border data-[orientation=horizontal]:my-0.5 data-[orientation=horizontal]:h-px data-[orientation=horizontal]:w-full data-[orientation=vertical]:my-1.5 data-[orientation=vertical]:w-px data-[orientation=vertical]:not-[[class*='_h-']]:self-stretch",
);
