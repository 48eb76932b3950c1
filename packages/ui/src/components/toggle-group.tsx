import { ToggleGroup as ToggleGroupPrimitive } from "@base-ui/react/toggle-group";
import { createContext, use } from "react";
import { cn } from "../lib/parts/cn";
import type { Styled } from "../lib/parts/create-part";
import { Toggle, type ToggleProps, type ToggleVariants } from "./toggle";

type Looks = Required<{ [Key in keyof ToggleVariants]: NonNullable<ToggleVariants[Key]> }>;

/** Size and look that a group hands to its items. */
export const ToggleGroupContext = createContext<Looks>({ size: "default", variant: "default" });

export type ToggleGroupProps = Styled<ToggleGroupPrimitive.Props<string>> & Partial<Looks>;

/** Toggles side by side; with the outline look they form one bar. */
export function ToggleGroup({
  className,
  variant = "default",
  size = "default",
  orientation = "horizontal",
  children,
  ...props
}: ToggleGroupProps) {
  return (
    <ToggleGroupPrimitive
      data-slot="toggle-group"
      data-size={size}
      data-variant={variant}
      data-fused={variant === "outline" ? orientation : undefined}
      orientation={orientation}
      className={cn(
        "flex w-fit *:focus-visible:z-10",
        orientation === "vertical" && "flex-col *:[--touch-min-height:0px]",
        orientation === "horizontal" && "*:[--touch-min-width:0px]",
        variant === "outline" ? "fused" : "gap-0.5",
        className,
      )}
      {...props}
    >
      <ToggleGroupContext value={{ size, variant }}>{children}</ToggleGroupContext>
    </ToggleGroupPrimitive>
  );
}

/** Its size and look are always those of its group. */
export function ToggleGroupItem({ size: _size, variant: _variant, ...props }: ToggleProps) {
  const { size, variant } = use(ToggleGroupContext);
  return <Toggle data-size={size} data-variant={variant} {...props} size={size} variant={variant} />;
}
