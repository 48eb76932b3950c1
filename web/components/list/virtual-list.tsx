"use no memo"; // As in use-virtual-lines.

import { mergeProps } from "@base-ui/react/merge-props";
import { useListKeys } from "@velto/ui/hooks/use-list-keys";
import { cn } from "@velto/ui/lib/parts/cn";
import { type ComponentProps, type ReactNode, useLayoutEffect, useRef } from "react";
import { useVirtualLines } from "./use-virtual-lines";

interface VirtualListProps<Row> extends Omit<ComponentProps<"div">, "children"> {
  rows: readonly Row[];
  keyOf: (row: Row) => string;
  /** About how high a row is; drawn rows are measured. */
  rowHeight: number;
  /** The row that must stay where it is seen, whatever moves around it. */
  held?: string;
  /** The controls of its rows are selects, which take the arrows for themselves: the Tab key goes through all of them. */
  isForm?: boolean;
  children: (row: Row) => ReactNode;
}

/** Rows below each other, of which those in view are drawn. They stay in place while others come above. */
export function VirtualList<Row>({
  rows,
  keyOf,
  rowHeight,
  held,
  isForm,
  children,
  className,
  ...props
}: VirtualListProps<Row>) {
  const start = useRef<HTMLDivElement>(null);
  const keys = useListKeys("[role=listitem]");
  const lines = useVirtualLines({ start, lines: rows, keyOf, heightOf: () => rowHeight });
  const { virtualizer, drawn, margin, hold } = lines;
  // Counts for the next change only.
  useLayoutEffect(() => hold(held));
  return (
    <div role="list" className={cn("relative shrink-0", className)} {...mergeProps<"div">(isForm ? {} : keys, props)}>
      <div ref={start} />
      <div role="presentation" style={{ height: virtualizer.getTotalSize() }}>
        {drawn.map(({ index, key, start: top }) => (
          <div
            key={key}
            ref={virtualizer.measureElement}
            role="listitem"
            data-index={index}
            aria-posinset={index + 1}
            aria-setsize={rows.length}
            className="absolute inset-x-0 top-0"
            style={{ translate: `0 ${top - margin}px` }}
          >
            {children(rows[index]!)}
          </div>
        ))}
      </div>
    </div>
  );
}
