// The virtualizer keeps its state outside React, where the compiler can't see it change.
"use no memo";
import { useVirtualizer, type VirtualItem } from "@tanstack/react-virtual";
import { type ReactNode, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { LoanGroup, LoanGrouping } from "./loan-groups";
import { drawnLines, layOutLines, type LoanBlock } from "./loan-lines";
import { LoanGroupHeader } from "./loan-group-header";
import { LoanRow } from "./loan-row";
import { LoansListSkeletonContent } from "./loans-list-skeleton";

/** Heights of lines that haven't been drawn yet. */
const HEADER_HEIGHT = 38;
const ROW_HEIGHT = 44;
const NARROW_ROW_HEIGHT = 56;
const OVERSCAN = 8;

interface LoanRowsProps {
  groups: readonly LoanGroup[];
  groupBy: LoanGrouping;
  today: number;
  isNarrow: boolean;
}

/** Draws the loans in view, each group under a heading that stays while its loans scroll by. */
export function LoanRows({ groups, groupBy, today, isNarrow }: LoanRowsProps) {
  const list = useRef<HTMLDivElement>(null);
  const [scroller, setScroller] = useState<Element | null>(null);
  useLayoutEffect(() => setScroller(list.current!.closest("[data-slot=scroll-area-viewport]")), []);

  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set());
  const hasHeadings = groupBy !== "none";
  const lines = useMemo(() => layOutLines(groups, { hasHeadings, closed }), [groups, hasHeadings, closed]);
  const rowHeight = isNarrow ? NARROW_ROW_HEIGHT : ROW_HEIGHT;
  const virtualizer = useVirtualizer({
    count: lines.length,
    getScrollElement: () => scroller,
    initialRect: { width: 0, height: window.innerHeight },
    // Another function would make it lay out all lines anew.
    getItemKey: useCallback((index: number) => lines[index]?.key ?? index, [lines]),
    estimateSize: (index) => (lines[index]?.loan ? rowHeight : HEADER_HEIGHT),
    rangeExtractor: ({ startIndex, endIndex }) =>
      drawnLines(lines, {
        first: startIndex - OVERSCAN,
        last: endIndex + OVERSCAN,
        kept: focusedLine(list.current),
      }),
  });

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
        onToggle={() => setClosed((current) => toggled(current, key))}
      />
    );
  };

  const drawn = virtualizer.getVirtualItems().filter(({ index }) => index < lines.length);
  const blocks = [...new Set(drawn.map(({ index }) => lines[index]!.block))].map((block) => ({
    ...spanOf(block, virtualizer.measurementsCache),
    key: block.group.id,
    items: drawn.filter(({ index }) => index >= block.first && index <= block.last),
  }));
  return (
    <div ref={list} style={{ height: drawn.length > 0 ? virtualizer.getTotalSize() : undefined }}>
      {drawn.length === 0 && <LoansListSkeletonContent />}
      {stack(blocks, 0, ({ key, start, end, items }) => (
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

/** The line that holds the focus must stay, or the keyboard would lose its place. */
function focusedLine(list: HTMLElement | null): number | undefined {
  const line = list?.querySelector<HTMLElement>("[data-index]:focus-within");
  return line ? Number(line.dataset["index"]) : undefined;
}

function toggled(ids: ReadonlySet<string>, id: string): ReadonlySet<string> {
  const next = new Set(ids);
  if (!next.delete(id)) next.add(id);
  return next;
}
