import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import { cva, type VariantProps } from "class-variance-authority";
import { cn } from "../lib/parts/cn";
import { createPart, type PartProps } from "../lib/parts/create-part";

const RULE = "before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border";

/** A quiet line between messages: what was done, or that time has passed. */
export const markerVariants = cva(
  "group/marker flex min-h-4 w-full min-w-0 items-center gap-2 text-left text-sm text-muted-foreground [&_a]:underline [&_a]:underline-offset-4 [&_a:hover]:text-foreground [&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-4",
  {
    variants: {
      variant: {
        default: "",
        border: "border-b pb-2",
        separator: `${RULE} before:mr-1 after:ml-1`,
      },
    },
    defaultVariants: { variant: "default" },
  },
);

export type MarkerProps = PartProps<"div"> & VariantProps<typeof markerVariants>;

export function Marker({ variant = "default", render, className, ...props }: MarkerProps) {
  return useRender({
    defaultTagName: "div",
    render,
    props: mergeProps<"div">(
      {
        ["data-slot" as string]: "marker",
        ["data-variant" as string]: variant,
        className: cn(markerVariants({ variant }), className),
      },
      props,
    ),
  });
}

const Icon = createPart(
  "MarkerIcon",
  "span",
  "marker-icon",
  "flex size-4 shrink-0 items-center justify-center [&_svg:not([class*='size-'])]:size-4",
);

export function MarkerIcon(props: PartProps<"span">) {
  return <Icon aria-hidden="true" {...props} />;
}

export const MarkerContent = createPart(
  "MarkerContent",
  "span",
  "marker-content",
  "min-w-0 wrap-break-word group-data-[variant=separator]/marker:flex-none group-data-[variant=separator]/marker:text-center [&_a]:underline [&_a]:underline-offset-4 [&_a:hover]:text-foreground",
);
