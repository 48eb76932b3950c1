"use no memo"; // The virtualizer keeps its state outside React: see use-virtual-lines.

import { mergeProps } from "@base-ui/react/merge-props";
import { useListKeys } from "@velto/ui/hooks/use-list-keys";
import { cn } from "@velto/ui/lib/parts/cn";
import { type ComponentProps, type ReactNode, useLayoutEffect, useRef } from "react";
import { useVirtualLines } from "./use-virtual-lines";

interface VirtualListProps<Row> extends Omit<ComponentProps<"div">, "children"> {
  rows: readonly Row[];
  keyOf: (row: Row) => string;
  /** Estimated height of a row; rendered rows are measured. */
  rowHeight: number;
  /** The row that must stay in place when others move. */
  held?: string;
  /** For rows with selects, which need the arrow keys themselves: the Tab key goes through all controls. */
  isForm?: boolean;
  children: (row: Row) => ReactNode;
}

/** A list that renders only the rows in view, and keeps them in place when others are added above. */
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
  // Applies to the next change only.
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
