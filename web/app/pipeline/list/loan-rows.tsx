"use no memo"; // As in use-virtual-lines.

import type { VirtualItem } from "@tanstack/react-virtual";
import { useListKeys } from "@velto/ui/hooks/use-list-keys";
import { type ReactNode, useLayoutEffect, useMemo, useRef } from "react";
import { useVirtualLines } from "@/components/list/use-virtual-lines";
import type { LoanGroup, LoanGrouping } from "./loan-groups";
import { layOutLines, type LoanBlock, withHeadings } from "./loan-lines";
import { LOAN_TRACKS } from "./loan-columns";
import { LoanGroupHeader } from "./loan-group-header";
import { LoanRow } from "./loan-row";

/** Heights of lines that haven't been drawn yet. */
const HEADER_HEIGHT = 38;
const ROW_HEIGHT = 44;
const NARROW_ROW_HEIGHT = 56;

interface LoanRowsProps {
  groups: readonly LoanGroup[];
  groupBy: LoanGrouping;
  today: number;
  isNarrow: boolean;
  /** Groups that show their heading only. */
  closed: ReadonlySet<string>;
  onClosedChange: (closed: ReadonlySet<string>) => void;
}

/** Draws the loans in view, each group under a heading that stays while its loans scroll by. */
export function LoanRows({ groups, groupBy, today, isNarrow, closed, onClosedChange }: LoanRowsProps) {
  const start = useRef<HTMLDivElement>(null);
  const keys = useListKeys("[data-slot=loan-group] > *");
  const hasHeadings = groupBy !== "none";
  const lines = useMemo(() => layOutLines(groups, { hasHeadings, closed }), [groups, hasHeadings, closed]);
  const rowHeight = isNarrow ? NARROW_ROW_HEIGHT : ROW_HEIGHT;
  const { virtualizer, drawn, margin, hold } = useVirtualLines({
    start,
    lines,
    keyOf: ({ key }) => key,
    heightOf: ({ loan }) => (loan ? rowHeight : HEADER_HEIGHT),
    with: (indexes) => withHeadings(lines, indexes),
  });
  const drawnNarrow = useRef(isNarrow);
  useLayoutEffect(() => {
    if (drawnNarrow.current === isNarrow) return;
    drawnNarrow.current = isNarrow;
    const offset = virtualizer.scrollOffset ?? 0;
    const first = virtualizer.getVirtualItems().findLast(({ start }) => start <= offset)?.index;
    virtualizer.measure();
    // Who was reading further down goes on there.
    if (first && offset > 0) virtualizer.scrollToIndex(first, { align: "start" });
  }, [isNarrow, virtualizer]);
  const toggle = (key: string) => {
    hold(key);
    onClosedChange(toggled(closed, key));
  };

  const drawLine = ({ index }: VirtualItem): ReactNode => {
    const { key, loan, block } = lines[index]!;
    // Wide rows are all as high as they are estimated.
    const measure = isNarrow ? virtualizer.measureElement : undefined;
    if (loan) return <LoanRow key={key} {...{ loan, isNarrow, index, measure }} />;
    return (
      <LoanGroupHeader
        key={key}
        group={block.group}
        groupBy={groupBy}
        today={today}
        isExpanded={!closed.has(key)}
        onToggle={() => toggle(key)}
      />
    );
  };

  const blocks = [...new Set(drawn.map(({ index }) => lines[index]!.block))].map((block) => ({
    ...spanOf(block, virtualizer.measurementsCache),
    key: block.group.id,
    items: drawn.filter(({ index }) => index >= block.first && index <= block.last),
  }));
  return (
    // Listens for the keys of its rows.
    <div className="@container/loans" style={{ ...LOAN_TRACKS, height: virtualizer.getTotalSize() }} {...keys}>
      <div ref={start} />
      {stack(blocks, margin, ({ key, start, end, items }) => (
        // The block is as high as its whole group: that is how long the heading sticks.
        <div key={key} data-slot="loan-group" data-group-id={key} style={{ height: end - start }}>
          {stack(items, start, drawLine)}
        </div>
      ))}
    </div>
  );
}

const spanOf = ({ first, last }: LoanBlock, measured: readonly VirtualItem[]) => ({
  start: measured[first]!.start,
  end: measured[last]!.end,
});

/** Lays pieces below each other, with the room of those that aren't drawn between them. */
function stack<Piece extends { start: number; end: number; key: VirtualItem["key"] }>(
  pieces: readonly Piece[],
  top: number,
  draw: (piece: Piece) => ReactNode,
): ReactNode[] {
  return pieces.flatMap((piece, position) => {
    const gap = piece.start - (pieces[position - 1]?.end ?? top);
    return gap > 0 ? [<div key={`before ${piece.key}`} style={{ height: gap }} />, draw(piece)] : [draw(piece)];
  });
}

function toggled(ids: ReadonlySet<string>, id: string): ReadonlySet<string> {
  const next = new Set(ids);
  if (!next.delete(id)) next.add(id);
  return next;
}
