import { useRender } from "@base-ui/react/use-render";
import { mergeProps } from "@base-ui/react/merge-props";
import { cva, type VariantProps } from "class-variance-authority";
import { type ComponentProps, createContext, use } from "react";
import { cn } from "../lib/parts/cn";
import { createPart, type PartProps } from "../lib/parts/create-part";

/** The box around one message. Boxes that can be pressed answer to the pointer. */
export const bubbleVariants = cva("", {
  variants: {
    variant: {
      default: "bg-primary text-primary-foreground [:is(a,button)]:hover:bg-primary/80",
      destructive:
        "bg-destructive/10 text-destructive-foreground dark:bg-destructive/20 [:is(a,button)]:hover:bg-destructive/20 dark:[:is(a,button)]:hover:bg-destructive/30",
      ghost: "rounded-none p-0 [:is(a,button)]:hover:bg-muted [:is(a,button)]:hover:text-foreground",
      muted: "bg-muted [:is(a,button)]:hover:bg-[color-mix(in_oklab,var(--muted),var(--foreground)_5%)]",
      outline: "border bg-background [:is(a,button)]:hover:bg-muted [:is(a,button)]:hover:text-foreground",
      secondary:
        "bg-secondary text-foreground [:is(a,button)]:hover:bg-[color-mix(in_oklab,var(--secondary),var(--foreground)_5%)]",
      tinted:
        "bg-(--tint) text-foreground [--tint:color-mix(in_oklab,var(--background),var(--primary)_12%)] [:is(a,button)]:hover:[--tint:color-mix(in_oklab,var(--background),var(--primary)_18%)]",
    },
  },
  defaultVariants: { variant: "default" },
});

export type BubbleVariant = NonNullable<VariantProps<typeof bubbleVariants>["variant"]>;

const VariantContext = createContext<BubbleVariant>("default");

export type BubbleProps = ComponentProps<"div"> & {
  variant?: BubbleVariant;
  /** The side of the row; in a message that stands at the end it does so too. */
  align?: "start" | "end";
};

export function Bubble({ variant = "default", align = "start", className, ...props }: BubbleProps) {
  return (
    <VariantContext value={variant}>
      <div
        data-slot="bubble"
        data-variant={variant}
        data-align={align}
        className={cn(
          "group/bubble relative flex w-fit min-w-0 flex-col gap-1 group-data-[align=end]/message:self-end data-[align=end]:self-end",
          variant === "ghost" ? "max-w-full" : "max-w-4/5",
          className,
        )}
        {...props}
      />
    </VariantContext>
  );
}

export type BubbleContentProps = PartProps<"div">;

export function BubbleContent({ render, className, ...props }: BubbleContentProps) {
  const variant = use(VariantContext);
  return useRender({
    defaultTagName: "div",
    render,
    props: mergeProps<"div">(
      {
        className: cn(
          "w-fit max-w-full min-w-0 rounded-3xl px-3 py-2.5 text-start text-sm leading-relaxed wrap-anywhere outline-none group-data-[align=end]/bubble:self-end group-data-[align=end]/message:self-end focus-visible:ring-2 focus-visible:ring-ring",
          bubbleVariants({ variant }),
          className,
        ),
        ["data-slot" as string]: "bubble-content",
      },
      props,
    ),
  });
}

export const BubbleGroup = createPart("BubbleGroup", "div", "bubble-group", "flex min-w-0 flex-col gap-2");

export type BubbleReactionsProps = ComponentProps<"div"> & { side?: "bottom" | "top"; align?: "start" | "end" };

/** A badge on the edge of a bubble. */
export function BubbleReactions({ side = "bottom", align = "end", className, ...props }: BubbleReactionsProps) {
  return (
    <div
      data-slot="bubble-reactions"
      data-side={side}
      data-align={align}
      className={cn(
        "absolute z-10 flex w-fit shrink-0 items-center gap-1 rounded-full bg-muted px-1.5 py-0.5 text-xs ring-3 ring-card has-[button]:p-0",
        side === "bottom" ? "bottom-0 translate-y-3/4" : "top-0 -translate-y-3/4",
        align === "end" ? "right-3" : "left-3",
        className,
      )}
      {...props}
    />
  );
}
