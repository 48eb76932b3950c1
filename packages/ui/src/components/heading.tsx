import { clsx } from "clsx";
import { type ComponentProps, createElement } from "react";
import { cn } from "../lib/parts/cn";

/** Title of a screen. */
export function Heading({ className, children, ...props }: ComponentProps<"h1">) {
  return (
    <h1 className={cn("font-heading text-lg font-semibold text-foreground sm:text-xl", className)} {...props}>
      {children}
    </h1>
  );
}

export type SubheadingProps = ComponentProps<"h2"> & { level?: 1 | 2 | 3 | 4 | 5 | 6 };

/** Title of a section. Its own size stays unless the caller's is marked important. */
export function Subheading({ level = 2, className, ...props }: SubheadingProps) {
  return createElement(`h${level}`, {
    className: clsx(className, "font-heading text-md font-semibold text-foreground sm:text-base"),
    ...props,
  });
}
