import { Toggle as TogglePrimitive } from "@base-ui/react/toggle";
import { cva, type VariantProps } from "class-variance-authority";
import { cn } from "../lib/parts/cn";
import type { Styled } from "../lib/parts/create-part";

const recipe = cva(
  [
    "relative inline-flex shrink-0 cursor-default items-center justify-center gap-2 rounded-lg border text-sm font-medium whitespace-nowrap text-foreground touch-area outline-none select-none before:pointer-events-none before:absolute before:inset-0 before:rounded-[calc(var(--radius-lg)-1px)]",
    "hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-offset-1 focus-visible:ring-offset-background data-pressed:bg-input/64 data-pressed:text-accent-foreground",
    "disabled:pointer-events-none disabled:opacity-64 data-disabled:pointer-events-none data-disabled:opacity-64",
    "[&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([class*='opacity-'])]:opacity-80 [&_svg:not([class*='size-'])]:size-4",
  ],
  {
    variants: {
      size: { default: "h-8 min-w-8 px-2", lg: "h-9 min-w-9 px-2.5", sm: "h-7 min-w-7 px-1.5" },
      variant: {
        default: "border-transparent",
        outline: "border-input bg-background shadow-xs dark:bg-input/32 dark:shadow-none",
      },
    },
    defaultVariants: { size: "default", variant: "default" },
  },
);

export type ToggleVariants = VariantProps<typeof recipe>;

/** The class list of a toggle; `className` wins over the recipe. */
export function toggleVariants({ className, ...options }: ToggleVariants & { className?: string } = {}): string {
  return cn(recipe(options), className);
}

export type ToggleProps = Styled<TogglePrimitive.Props> & ToggleVariants;

/** A button that stays pressed. */
export function Toggle({ className, variant, size, ...props }: ToggleProps) {
  return <TogglePrimitive data-slot="toggle" className={toggleVariants({ className, variant, size })} {...props} />;
}
