import { use, useEffect, useSyncExternalStore } from "react";
import type { LoanRow } from "./row-data";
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

interface SelectedLoansBarProps {
  data: readonly LoanRow[];
  disabled: boolean;
  isPending: boolean;
  onPendingChange: (isPending: boolean) => void;
}

/** The bulk actions, for the loans that are selected and still in the list. */
export function SelectedLoansBar({ data, ...props }: SelectedLoansBarProps) {
  const { selection, ids } = useSelection();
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
      {...props}
    />
  );
}
