import { cn } from "@velto/ui/lib/parts/cn";
import { Children, type ReactNode } from "react";

interface DottedRowProps {
  dot?: "·" | "•";
  className?: string;
  children: ReactNode;
}

/** Short facts in a row that may wrap, with dots between them. A dot at the beginning of a line is cut off. */
export const DottedRow = ({ dot = "·", className, children }: DottedRowProps) => (
  <span className={cn("block max-w-full overflow-x-clip", className)}>
    <span className="-ms-4 flex flex-wrap items-center">
      {Children.map(children, (fact) => (
        <span
          data-dot={dot}
          className="relative flex max-w-full min-w-0 ps-4 before:absolute before:start-0 before:w-4 before:text-center before:content-[attr(data-dot)/'']"
        >
          {fact}
        </span>
      ))}
    </span>
  </span>
);
