import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";

export type DescriptionListProps = ComponentProps<"dl"> & {
  /** Less space between the pairs. */
  dense?: boolean;
};

/** Terms and their details, each pair on a line of its own. */
export function DescriptionList({ className, dense = false, ...props }: DescriptionListProps) {
  return (
    <dl
      data-slot="description-list"
      data-dense={dense ? "" : undefined}
      className={cn(
        "group/list grid grid-cols-1 text-sm sm:grid-cols-[fit-content(min(50%,20rem))_minmax(0,1fr)]",
        className,
      )}
      {...props}
    />
  );
}

export function DescriptionTerm({ className, ...props }: ComponentProps<"dt">) {
  return (
    <dt
      data-slot="description-term"
      className={cn(
        "border-t py-3 pe-6 text-muted-foreground group-data-dense/list:py-1.5 first:border-t-0",
        className,
      )}
      {...props}
    />
  );
}

export function DescriptionDetails({ className, ...props }: ComponentProps<"dd">) {
  return (
    <dd
      data-slot="description-details"
      className={cn("min-w-0 border-t py-3 text-foreground group-data-dense/list:py-1.5 nth-2:border-t-0", className)}
      {...props}
    />
  );
}
