import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyMedia, EmptyTitle } from "@velto/ui/components/empty";
import { ScrollArea } from "@velto/ui/components/fade-scroll-area";
import { cn } from "@velto/ui/lib/parts/cn";
import { useToday } from "@velto/ui/hooks/use-today";
import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from "react";
import { LoanFolder } from "@/components/figures/loan-folder";
import { useKeptState } from "@/lib/navigation/kept-state";
import { groupLoans, type LoanGrouping } from "./loan-groups";
import type { LoanRow } from "@/lib/records/loan-lists";
import { LoanRows } from "./loan-rows";
import { LoanSelection, LoanSelectionContext } from "./loan-selection";
import { type MoreLoans, SelectedLoansBar, SelectedLoansRoom } from "./selected-loans-bar";

/** 48rem: from here on rows have columns. */
const WIDE = 768;

export interface LoansTableProps {
  /** Tells lists apart. */
  list: string;
  /** The loans loaded so far, in the order of the list. */
  data: LoanRow[];
  groupBy: LoanGrouping;
  emptyTitle: string;
  emptyDescription: string;
  /** What to do about an empty list. */
  emptyAction?: ReactNode;
  /** The backend has ordered the groups. */
  serverOrdered?: boolean;
  /** More loans may still come. */
  searching?: boolean;
  selectionDisabled?: boolean;
  /** Other loans are on their way. */
  isStale?: boolean;
  /** Brings the loans that aren't loaded yet. */
  more?: MoreLoans;
  /** Stands at the end of the list. */
  children?: ReactNode;
}

interface ClosedGroups {
  list: string;
  groups: ReadonlySet<string>;
}

const NONE: ReadonlySet<string> = new Set();

/** Every list of loans. */
export function LoansTable({
  list,
  data,
  groupBy,
  emptyTitle,
  emptyDescription,
  emptyAction,
  serverOrdered = false,
  searching = false,
  selectionDisabled = false,
  isStale = false,
  more,
  children,
}: LoansTableProps) {
  const frame = useRef<HTMLDivElement>(null);
  const isNarrow = useIsNarrow(frame);
  const today = useToday();
  const groups = groupLoans(data, { groupBy, serverOrdered, today });
  const [selection] = useState(() => new LoanSelection());
  const [isPending, setIsPending] = useState(false);
  // The way back finds groups as they were left; another filter or display opens them all.
  const [kept, keep] = useKeptState<ClosedGroups>("closed groups", { list, groups: NONE });
  const closed = kept.list === list ? kept.groups : NONE;

  useLayoutEffect(() => {
    selection.setOrder(groups.flatMap(({ id, rows }) => (closed.has(id) ? [] : rows.map(({ _id }) => _id))));
  });

  return (
    <LoanSelectionContext value={{ selection, isDisabled: selectionDisabled || isPending }}>
      <div ref={frame} aria-busy={isStale} className="relative flex min-h-0 flex-1 flex-col">
        <ScrollArea
          className={cn(
            "[&>[data-slot=scroll-area-viewport]]:isolate [&>[data-slot=scroll-area-viewport]]:scroll-pt-10 [&>[data-slot=scroll-area-viewport]]:bg-background [&>[data-slot=scroll-area-viewport]]:[overflow-anchor:none]",
            isStale && "opacity-60 transition-opacity delay-150",
          )}
        >
          {data.length > 0 ? (
            <LoanRows
              groups={groups}
              groupBy={groupBy}
              today={today}
              isNarrow={isNarrow}
              closed={closed}
              onClosedChange={(groups) => keep({ list, groups })}
            />
          ) : (
            <NoLoans searching={searching} title={emptyTitle} description={emptyDescription} action={emptyAction} />
          )}
          {children}
          <SelectedLoansRoom isPending={isPending} />
        </ScrollArea>
        <SelectedLoansBar
          data={data}
          more={more}
          disabled={selectionDisabled}
          isPending={isPending}
          onPendingChange={setIsPending}
        />
      </div>
    </LoanSelectionContext>
  );
}

interface NoLoansProps {
  searching: boolean;
  title: string;
  description: string;
  action?: ReactNode;
}

function NoLoans({ searching, title, description, action }: NoLoansProps) {
  if (searching) return <output className="block p-5 text-sm text-muted-foreground">Finding matching loans…</output>;
  return (
    <Empty>
      <EmptyHeader>
        <EmptyMedia>
          <LoanFolder aria-hidden="true" className="w-60 max-w-full" />
        </EmptyMedia>
        <EmptyTitle>{title}</EmptyTitle>
        <EmptyDescription>{description}</EmptyDescription>
      </EmptyHeader>
      {action && <EmptyContent>{action}</EmptyContent>}
    </Empty>
  );
}

function useIsNarrow(frame: RefObject<HTMLElement | null>): boolean {
  const [isNarrow, setIsNarrow] = useState(false);
  useLayoutEffect(() => {
    const element = frame.current!;
    const measure = () => setIsNarrow(element.clientWidth < WIDE);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [frame]);
  return isNarrow;
}
