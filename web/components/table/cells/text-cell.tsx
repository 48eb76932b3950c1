import { cn } from "@velto/ui/lib/parts/cn";
import type { ComponentProps } from "react";
import { useCellContext } from "../table-contexts";

/** One line of text: the cell's value unless children are given. */
export function TextCell({ children, className, ...props }: ComponentProps<"span">) {
  const value = useCellContext().getValue();
  // oxlint-disable-next-line typescript/no-base-to-string
  const content = children ?? (value === undefined || value === null ? "—" : String(value));
  return (
    <span title={typeof content === "string" ? content : undefined} className={cn("truncate", className)} {...props}>
      {content}
    </span>
  );
}
