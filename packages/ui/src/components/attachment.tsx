import { cva, type VariantProps } from "class-variance-authority";
import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";
import { createPart } from "../lib/parts/create-part";
import { Button, type ButtonProps } from "./button";
import "./text-shimmer.css";

const tile = cva(
  [
    "group/attachment relative flex min-w-0 rounded-xl border bg-card text-card-foreground has-focus-visible:ring-2 has-focus-visible:ring-ring has-[>:is(a,button):hover]:bg-[color-mix(in_oklab,var(--card),var(--foreground)_3%)] data-[state=error]:border-destructive/36 data-[state=idle]:border-dashed",
    "[&>:is(a,button)]:outline-none",
  ],
  {
    variants: {
      size: {
        default: "gap-2.5 p-2 text-sm [--cell:2.5rem] [--glyph:1rem]",
        sm: "gap-2 p-1.5 text-xs [--cell:2rem] [--glyph:1rem]",
        xs: "gap-1.5 rounded-lg p-1 text-xs [--cell:1.75rem] [--glyph:0.875rem]",
      },
      orientation: {
        horizontal: "min-w-40 flex-row items-center",
        vertical: "w-24 flex-col has-data-[slot=attachment-content]:w-30 [--cell:100%] [--glyph:1.5rem]",
      },
    },
    defaultVariants: { size: "default", orientation: "horizontal" },
  },
);

export type AttachmentState = "idle" | "uploading" | "processing" | "done" | "error";

export type AttachmentProps = ComponentProps<"div"> &
  VariantProps<typeof tile> & {
    /** How far the file has come. */
    state?: AttachmentState;
  };

/** Stands for one file of a message or a draft. */
export function Attachment({
  state = "done",
  size = "default",
  orientation = "horizontal",
  className,
  ...props
}: AttachmentProps) {
  return (
    <div
      data-slot="attachment"
      data-state={state}
      data-size={size}
      data-orientation={orientation}
      className={cn(tile({ size, orientation }), className)}
      {...props}
    />
  );
}

export type AttachmentMediaProps = ComponentProps<"div"> & {
  /** A glyph, or a picture that fills the square. */
  variant?: "icon" | "image";
};

export function AttachmentMedia({ variant = "icon", className, ...props }: AttachmentMediaProps) {
  return (
    <div
      data-slot="attachment-media"
      data-variant={variant}
      className={cn(
        "flex aspect-square w-(--cell) shrink-0 items-center justify-center overflow-hidden rounded-lg bg-muted text-muted-foreground group-data-[size=xs]/attachment:rounded-md group-data-[state=error]/attachment:bg-destructive/10 group-data-[state=error]/attachment:text-destructive-foreground",
        "[&_img]:size-full [&_img]:object-cover group-data-[state=error]/attachment:[&_img]:opacity-60 group-data-[state=processing]/attachment:[&_img]:opacity-60 group-data-[state=uploading]/attachment:[&_img]:opacity-60",
        "[&_svg:not([class*='size-'])]:size-(--glyph)",
        className,
      )}
      {...props}
    />
  );
}

export const AttachmentContent = createPart(
  "AttachmentContent",
  "div",
  "attachment-content",
  "flex min-w-0 flex-1 flex-col",
);

/** The file's name; it shimmers while the file is on its way. */
export const AttachmentTitle = createPart(
  "AttachmentTitle",
  "div",
  "attachment-title",
  "w-fit max-w-full truncate font-medium",
);

export const AttachmentDescription = createPart(
  "AttachmentDescription",
  "div",
  "attachment-description",
  "truncate text-xs text-muted-foreground group-data-[state=error]/attachment:text-destructive-foreground",
);

export const AttachmentActions = createPart(
  "AttachmentActions",
  "div",
  "attachment-actions",
  "relative z-10 flex shrink-0 items-center group-data-[orientation=vertical]/attachment:absolute group-data-[orientation=vertical]/attachment:top-3 group-data-[orientation=vertical]/attachment:right-3 group-data-[orientation=vertical]/attachment:gap-1",
);

export function AttachmentAction({ variant = "ghost", size = "icon-xs", ...props }: ButtonProps) {
  return <Button data-slot="attachment-action" variant={variant} size={size} {...props} />;
}

/** A strip of tiles that scrolls sideways and stops at the start of a tile. */
export const AttachmentGroup = createPart(
  "AttachmentGroup",
  "div",
  "attachment-group",
  "flex max-w-full min-w-0 scroll-fade snap-x items-start snap-mandatory gap-3 overflow-x-auto overscroll-x-contain [animation-timeline:scroll(self_x)]! [scrollbar-width:none] *:shrink-0 *:snap-start [--scroll-fade-mask:linear-gradient(to_right,transparent_0,#000_var(--scroll-fade-t),#000_calc(100%-var(--scroll-fade-b)),transparent_100%)] [--scroll-fade-reveal:3rem] [--scroll-fade-size:1.5rem]",
);
