import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";
import { createPart } from "../lib/parts/create-part";

export type EmptyProps = ComponentProps<"div"> & {
  /** Where texts and actions stand. */
  align?: "center" | "start";
};

function EmptyRoot({ align, className, ...props }: EmptyProps) {
  return (
    <div
      data-slot="empty"
      data-align={align}
      className={cn(
        "group/empty flex min-w-0 flex-1 flex-col items-center justify-center gap-6 px-6 py-12 text-center text-balance md:py-20",
        className,
      )}
      {...props}
    />
  );
}

export const EmptyTitle = createPart("EmptyTitle", "div", "empty-title", "font-heading text-xl font-semibold");

export const EmptyDescription = createPart(
  "EmptyDescription",
  "div",
  "empty-description",
  "text-sm text-muted-foreground group-data-[align=start]/empty:text-start [[data-slot=empty-title]+&]:mt-1 [&>a]:underline [&>a]:underline-offset-4 [&>a:hover]:text-primary",
);

const TILE =
  "flex size-9 items-center justify-center rounded-md border bg-card text-card-foreground shadow-sm [&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-4.5";
const BACK_TILE = "pointer-events-none absolute bottom-px scale-84 shadow-none";

export type EmptyMediaProps = ComponentProps<"div"> & {
  /** "icon" lays its child on a small fan of tiles. */
  variant?: "default" | "icon";
};

export function EmptyMedia({ variant = "default", className, children, ...props }: EmptyMediaProps) {
  return (
    <div
      data-slot="empty-media"
      data-variant={variant}
      className={cn("relative mb-6 flex shrink-0 items-center justify-center", className)}
      {...props}
    >
      {variant === "icon" ? (
        <>
          <div
            data-slot="empty-media-icon"
            aria-hidden="true"
            className={cn(
              TILE,
              BACK_TILE,
              "origin-bottom-left -translate-x-0.5 -rotate-10 group-data-[align=start]/empty:translate-x-0",
            )}
          />
          <div
            aria-hidden="true"
            className={cn(
              TILE,
              BACK_TILE,
              "origin-bottom-right translate-x-0.5 rotate-10 group-data-[align=start]/empty:translate-x-0",
            )}
          />
          <div className={cn(TILE, "relative")}>{children}</div>
        </>
      ) : (
        children
      )}
    </div>
  );
}

export const EmptyHeader = Object.assign(
  createPart(
    "EmptyHeader",
    "div",
    "empty-header",
    "flex max-w-sm flex-col items-center text-center group-data-[align=start]/empty:items-start group-data-[align=start]/empty:text-start",
  ),
  { Media: EmptyMedia, Title: EmptyTitle, Description: EmptyDescription },
);

export const EmptyContent = createPart(
  "EmptyContent",
  "div",
  "empty-content",
  "flex w-full max-w-sm min-w-0 flex-col items-center gap-4 text-sm text-balance group-data-[align=start]/empty:items-start",
);

/** Fills a list or page that has nothing to show. */
export const Empty = Object.assign(EmptyRoot, { Header: EmptyHeader, Content: EmptyContent });
