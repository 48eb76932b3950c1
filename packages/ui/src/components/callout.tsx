import { cva, type VariantProps } from "class-variance-authority";
import type { ComponentProps, ReactNode } from "react";
import { cn } from "../lib/parts/cn";
import { CircleCheck } from "./icons/16px/circle-check";
import { CircleInfo16 } from "./icons/16px/circle-info";
import { Cross } from "./icons/16px/cross";
import { TriangleExclamation } from "./icons/16px/triangle-exclamation";
import { Loader } from "./loader";
import { Text } from "./text";

export const calloutVariants = cva(
  [
    "flex gap-3 rounded-2xl border border-(--callout-border) supports-[corner-shape:squircle]:rounded-4xl bg-(--callout-background) p-4 text-sm/6 text-(--callout-text) corner-squircle",
    "*:data-[slot=button]:self-center *:data-[slot=button]:border-(--callout-border) *:data-[slot=button]:text-(--callout-text) *:data-[slot=button]:hover:border-(--callout-text)/40 *:data-[slot=button]:hover:bg-(--callout-icon)/10",
    "*:data-[slot=icon]:h-lh *:data-[slot=icon]:w-4.5 *:data-[slot=icon]:shrink-0 *:data-[slot=icon]:text-(--callout-icon)",
    "**:data-[slot=heading]:text-(--callout-heading)",
  ],
  {
    variants: {
      color: {
        blue: "[--callout-background:var(--muted)] [--callout-border:transparent] [--callout-heading:var(--foreground)] [--callout-icon:var(--color-app-blue)] [--callout-text:var(--muted-foreground)]",
        green:
          "[--callout-background:--alpha(var(--color-green-100)/30%)] [--callout-border:--alpha(var(--color-green-500)/30%)] [--callout-heading:--alpha(var(--app-green-foreground)/90%)] [--callout-icon:var(--color-green-500)] [--callout-text:var(--app-green-foreground)] dark:[--callout-background:--alpha(var(--color-green-500)/10%)]",
        red: "[--callout-background:--alpha(var(--color-red-300)/10%)] [--callout-border:--alpha(var(--color-red-600)/60%)] [--callout-heading:--alpha(var(--app-red-foreground)/90%)] [--callout-icon:var(--color-red-600)] [--callout-text:var(--app-red-foreground)]",
        yellow:
          "[--callout-background:--alpha(var(--app-yellow-muted)/20%)] [--callout-border:--alpha(var(--color-app-yellow)/70%)] [--callout-heading:var(--app-yellow-muted-foreground)] [--callout-icon:var(--color-app-yellow)] [--callout-text:var(--app-yellow-foreground)]",
      },
    },
    defaultVariants: { color: "blue" },
  },
);

const ICONS = { blue: CircleInfo16, green: CircleCheck, red: Cross, yellow: TriangleExclamation };

export type CalloutProps = Omit<ComponentProps<"div">, "color"> & {
  color?: NonNullable<VariantProps<typeof calloutVariants>["color"]>;
  /** Stands after the text. */
  button?: ReactNode;
  hideIcon?: boolean;
  /** Shows the loader in place of the icon. */
  isPending?: boolean;
};

/** A notice inside the page. */
export function Callout({
  color = "blue",
  button,
  hideIcon = false,
  isPending = false,
  className,
  children,
  ...props
}: CalloutProps) {
  const Icon = ICONS[color];
  return (
    <div data-color={color} className={cn(calloutVariants({ color }), className)} {...props}>
      {!hideIcon &&
        (isPending ? <Loader data-slot="icon" aria-hidden="true" size={18} /> : <Icon aria-hidden="true" />)}
      <div className="w-full min-w-0">{children}</div>
      {button}
    </div>
  );
}

type TextProps = { children?: ReactNode; className?: string };

export function CalloutTitle({ children, className }: TextProps) {
  return (
    <div className="w-fit">
      <Text
        data-slot="heading"
        className={cn("text-sm/6! font-semibold text-pretty text-(--callout-heading)!", className)}
      >
        {children}
      </Text>
    </div>
  );
}

export function CalloutText({ children, className }: TextProps) {
  return (
    <div className="col-span-full">
      <Text className={cn("text-pretty text-(--callout-text)!", className)}>{children}</Text>
    </div>
  );
}
