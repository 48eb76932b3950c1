// Covers sample content, whose size it takes. Where only the size is known, take `block-skeleton`.
import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";

export type SkeletonProps = ComponentProps<"span"> & {
  /** Once false, only the children are left, without a box around them. */
  loading?: boolean;
};

/** Covers sample content of the expected size, so that nothing moves when the real one arrives. */
export function Skeleton({ loading = true, className, children, ...props }: SkeletonProps) {
  if (!loading) return children;
  return (
    <span
      data-slot="skeleton"
      aria-hidden="true"
      inert
      className={cn(
        "relative inline-flex flex-none items-center",
        typeof children !== "string" && "leading-0",
        className,
      )}
      {...props}
    >
      <span className="invisible inline-flex items-center">{children}</span>
      <span
        className={cn(
          "absolute inset-0 animate-skeleton rounded-md bg-skeleton",
          // Lines of a text stay apart.
          typeof children === "string" && "inset-y-[0.15em]",
        )}
      />
    </span>
  );
}
