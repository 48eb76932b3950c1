import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import { cva, type VariantProps } from "class-variance-authority";
import { type ComponentProps, createContext, use } from "react";
import { cn } from "../lib/parts/cn";
import { createPart, type PartProps } from "../lib/parts/create-part";
import { Separator } from "./separator";

export const itemVariants = cva(
  "group/item relative isolate flex flex-wrap items-center border border-transparent text-sm outline-none focus-visible:border-ring focus-visible:ring-3 focus-visible:ring-ring/50 [a]:cursor-default [a]:hover:bg-accent [a]:hover:bg-linear-to-b [a]:hover:from-accent/40 [a]:hover:to-accent/40",
  {
    variants: {
      size: { default: "gap-4 p-4", sm: "gap-2.5 px-4 py-3", xs: "gap-3 p-0" },
      variant: {
        default: "border-transparent",
        muted: "rounded-lg border-transparent bg-muted/50",
        outline: "rounded-lg border-border",
        /** Of a list over its whole width: a band marks it as in tables, and the current one stays marked, more than the hovered one. */
        row: "flex-nowrap rounded-lg px-3 py-2 before:pointer-events-none before:absolute before:inset-x-1 before:inset-y-0 before:-z-10 before:rounded-lg hover:before:bg-accent/60 aria-[current]:before:bg-accent [a]:hover:bg-transparent [a]:hover:bg-none",
      },
    },
    defaultVariants: { size: "default", variant: "default" },
  },
);

const InGroupContext = createContext(false);

type ItemVariants = VariantProps<typeof itemVariants>;

export type ItemProps = PartProps<"div"> & {
  variant?: NonNullable<ItemVariants["variant"]>;
  size?: NonNullable<ItemVariants["size"]>;
};

/** One row of a list; screens draw it as a link where it leads somewhere. */
export function Item({ className, variant = "default", size = "default", render, ...props }: ItemProps) {
  const item = useRender({
    defaultTagName: "div",
    render,
    state: { size, slot: "item", variant },
    props: mergeProps<"div">({ className: cn(itemVariants({ size, variant }), className) }, props),
  });
  // A link can't be an entry of the list itself, or it would no longer be a link.
  const isEntry = use(InGroupContext) && !props.role;
  return isEntry ? (
    <div role="listitem" className="contents">
      {item}
    </div>
  ) : (
    item
  );
}

const MEDIA = {
  default: "",
  // Beside the title, also when a description follows.
  icon: "group-has-data-[slot=item-description]/item:h-5.5 group-has-data-[slot=item-description]/item:self-start [&_svg:not([class*='size-'])]:size-4",
  image: "size-10 overflow-hidden rounded-sm group-data-[size=sm]/item:size-8 [&_img]:size-full [&_img]:object-cover",
};

export type ItemMediaProps = ComponentProps<"div"> & { variant?: keyof typeof MEDIA };

export function ItemMedia({ className, variant = "default", ...props }: ItemMediaProps) {
  return (
    <div
      data-slot="item-media"
      data-variant={variant}
      className={cn(
        "flex shrink-0 items-center justify-center gap-2 [&_svg]:pointer-events-none",
        MEDIA[variant],
        className,
      )}
      {...props}
    />
  );
}

const List = createPart("List", "div", "item-group", "flex flex-col", { role: "list" });

export function ItemGroup(props: PartProps<"div">) {
  return (
    <InGroupContext value>
      <List {...props} />
    </InGroupContext>
  );
}

export function ItemSeparator({ className, ...props }: ComponentProps<typeof Separator>) {
  // A line between entries is none itself.
  return (
    <Separator
      aria-hidden="true"
      data-slot="item-separator"
      className={cn("my-0", className)}
      {...props}
      orientation="horizontal"
    />
  );
}

export const ItemContent = createPart(
  "ItemContent",
  "div",
  "item-content",
  "flex min-w-0 flex-1 flex-col gap-1 group-data-[size=xs]/item:gap-0 [[data-slot=item-content]+&]:flex-none",
);

export const ItemTitle = createPart(
  "ItemTitle",
  "div",
  "item-title",
  "flex min-w-0 items-center gap-2 text-sm font-medium text-foreground underline-offset-4 group-data-[size=xs]/item:leading-4.5",
);

export const ItemDescription = createPart(
  "ItemDescription",
  "p",
  "item-description",
  "line-clamp-2 text-left text-sm font-normal text-pretty text-muted-foreground group-data-[size=xs]/item:text-xs/5.5 [&>a]:underline [&>a]:underline-offset-4 [&>a:hover]:text-primary",
);

export const ItemActions = createPart("ItemActions", "div", "item-actions", "flex items-center gap-2");

export const ItemFooter = createPart(
  "ItemFooter",
  "div",
  "item-footer",
  "flex basis-full items-center justify-between gap-2",
);
