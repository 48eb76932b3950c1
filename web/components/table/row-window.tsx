"use no memo"; // As in use-virtual-lines.

import type { VirtualItem } from "@tanstack/react-virtual";
import { type ReactNode, useRef } from "react";
import { useVirtualLines } from "../list/use-virtual-lines";

/** Least height of a row; drawn rows are measured. */
const ROW_HEIGHT = 40;

export type WindowedRowProps = {
  ref: (element: Element | null) => void;
  "data-index": number;
  "aria-rowindex": number;
};

type RowWindowProps<Item> = {
  rows: readonly Item[];
  /** Changes when the member sorts or filters; the rows then begin at the top again. */
  view: string;
  children: (row: Item, props: WindowedRowProps) => ReactNode;
};

/** Draws the rows in view, whatever scrolls them, and leaves the room of the others. */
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
        // Bare boxes: the style sheet has rules for what follows an element of the kit, so that a row put between others
        // would make the browser style them all again.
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
