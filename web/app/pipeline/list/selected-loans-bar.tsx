import type { api } from "@velto/backend/convex/_generated/api";
import { use, useEffect, useEffectEvent, useState, useSyncExternalStore } from "react";
import type { LiveListState } from "@/lib/data/use-live-list";
import type { LoanRow } from "@/lib/records/loan-lists";
import { LoanSelectionContext } from "./loan-selection";
import { SelectedLoansActions } from "./selected-loans-actions";

function useSelection() {
  const { selection } = use(LoanSelectionContext);
  return { selection, ids: useSyncExternalStore(selection.subscribe, selection.ids) };
}

/** Keeps the last loans clear of the bar that floats over the list. */
export function SelectedLoansRoom({ isPending }: { isPending: boolean }) {
  return (useSelection().ids.size > 0 || isPending) && <div className="h-20" />;
}

export type MoreLoans = Pick<LiveListState<typeof api.loans.list>, "hasMore" | "canLoadMore" | "loadMany">;

const ALL_THERE: MoreLoans = { hasMore: false, canLoadMore: false, loadMany: () => {} };

/** Selects all loans of the list once they are loaded, unless the member clears the selection meanwhile. */
function useSelectAll(data: readonly LoanRow[], { hasMore, canLoadMore, loadMany }: MoreLoans) {
  const { selection, ids } = useSelection();
  const [isRunning, setIsRunning] = useState(false);
  if (isRunning && (ids.size === 0 || (!hasMore && ids.size >= data.length))) setIsRunning(false);
  const goOn = useEffectEvent(() => {
    if (canLoadMore) loadMany();
    else if (!hasMore) selection.choose(data.map(({ _id }) => _id));
  });
  useEffect(() => {
    if (isRunning) goOn();
  }, [isRunning, canLoadMore, hasMore, data.length]);
  return { isRunning, selectAll: () => setIsRunning(true) };
}

interface SelectedLoansBarProps {
  data: readonly LoanRow[];
  more?: MoreLoans | undefined;
  disabled: boolean;
  isPending: boolean;
  onPendingChange: (isPending: boolean) => void;
}

/** The bulk actions, for the loans that are selected and still in the list. */
export function SelectedLoansBar({ data, more = ALL_THERE, ...props }: SelectedLoansBarProps) {
  const { selection, ids } = useSelection();
  const { isRunning, selectAll } = useSelectAll(data, more);
  const isSettled = !props.disabled && !props.isPending;
  useEffect(() => {
    // A loan that has left the list isn't chosen any more when it comes back. Until an action is through, its loans may come
    // back to be tried again.
    if (isSettled) selection.keep(data.map(({ _id }) => _id));
  }, [data, isSettled, selection]);
  const selectedLoans = ids.size === 0 ? [] : data.filter(({ _id }) => ids.has(_id));
  // A new selection is a new attempt: what was asked for with an earlier one may have ended since.
  if (selectedLoans.length === 0 && !props.isPending) return null;
  return (
    <SelectedLoansActions
      selectedLoans={selectedLoans}
      onClearSelection={selection.clear}
      onKeepSelected={selection.keep}
      isSelectingAll={isRunning}
      onSelectAll={more.hasMore || selectedLoans.length < data.length ? selectAll : undefined}
      {...props}
    />
  );
}
