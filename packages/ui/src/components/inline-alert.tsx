// A notice that stands in the page. A question that must be answered first is `alert`.
import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";
import { createPart } from "../lib/parts/create-part";

const LOOKS = {
  default: "border-border bg-card text-foreground",
  destructive: "border-destructive/36 bg-destructive/4 text-app-red-foreground dark:bg-destructive/10",
};

export type AlertProps = ComponentProps<"div"> & { variant?: keyof typeof LOOKS };

/** A notice inside the page, read out when it appears. */
export function Alert({ className, variant = "default", ...props }: AlertProps) {
  return (
    <div
      role="alert"
      data-slot="alert"
      data-variant={variant}
      className={cn(
        "grid w-full rounded-2xl border px-4 py-3 text-sm has-[>svg]:grid-cols-[auto_1fr] has-[>svg]:gap-x-3 has-[>svg]:*:not-[svg]:col-start-2 [&>svg]:row-span-2 [&>svg]:mt-0.5 [&>svg]:size-4",
        LOOKS[variant],
        className,
      )}
      {...props}
    />
  );
}

export const AlertTitle = createPart("AlertTitle", "div", "alert-title", "font-medium");

export const AlertDescription = createPart("AlertDescription", "div", "alert-description", "text-pretty");
