"use no memo"; // The virtualizer keeps its state outside React: see use-virtual-lines.

import type { VirtualItem } from "@tanstack/react-virtual";
import { type ReactNode, useRef } from "react";
import { useVirtualLines } from "../list/use-virtual-lines";

/** Minimum height of a row; rendered rows are measured. */
const ROW_HEIGHT = 40;

export type WindowedRowProps = {
  ref: (element: Element | null) => void;
  "data-index": number;
  "aria-rowindex": number;
};

type RowWindowProps<Item> = {
  rows: readonly Item[];
  /** Changes when the member sorts or filters; the list then begins at its top. */
  view: string;
  children: (row: Item, props: WindowedRowProps) => ReactNode;
};

/** Renders only the rows in view, whichever element scrolls, and leaves empty space for the others. */
export function RowWindow<Item extends { id: string }>({ rows, view, children }: RowWindowProps<Item>) {
  const start = useRef<HTMLDivElement>(null);
  const { virtualizer, drawn, margin } = useVirtualLines({
    start,
    lines: rows,
    keyOf: ({ id }) => id,
    heightOf: () => ROW_HEIGHT,
    view,
  });
  return (
    <>
      <div ref={start} className="col-span-full" style={{ height: (drawn[0]?.start ?? margin) - margin }} />
      {drawn.map((item, position) => (
        // Plain elements: the style sheet has rules for siblings of the kit's elements, so that inserting a row would
        // make the browser recompute the styles of all others.
        <div key={item.key} data-slot="row-box" style={{ display: "contents" }}>
          <Gap before={item} after={drawn[position - 1]} />
          {children(rows[item.index]!, {
            ref: virtualizer.measureElement,
            "data-index": item.index,
            "aria-rowindex": item.index + 2,
          })}
        </div>
      ))}
      <div
        className="col-span-full"
        style={{ height: virtualizer.getTotalSize() - (drawn.at(-1)?.end ?? margin) + margin }}
      />
    </>
  );
}

function Gap({ before, after }: { before: VirtualItem; after: VirtualItem | undefined }) {
  if (!after || before.index === after.index + 1) return null;
  return <div className="col-span-full" style={{ height: before.start - after.end }} />;
}
