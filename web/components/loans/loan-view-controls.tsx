import { type ReactNode, Suspense } from "react";
import { LOAN_FILTER_BAR } from "@/components/table/loans/loan-list-look";
import { TopBarSecondary } from "@/components/top-bar/top-bar";
import { useLoanDisplay, useLoanFilterTable } from "@/hooks/loans/use-loan-filter-table";
import { useLoanViews } from "@/hooks/loans/use-loan-views";
import { getLoanListContext, type LoanListScope } from "@/lib/loans/scope";
import { useParams, usePathname } from "@/lib/navigation/router-context";
import { FilterFault } from "./filter-fault";
import { SaveLoanViewButton } from "./save-loan-view-button";

interface LoanViewControlsProps extends LoanListScope {
  /** The tabs of the list. */
  nav: ReactNode;
}

/** Above every loan list: its tabs, filters and display. */
export function LoanViewControls(props: LoanViewControlsProps) {
  return (
    <Suspense fallback={<ControlsBar>{props.nav}</ControlsBar>}>
      <LoanViewControlsContent {...props} />
    </Suspense>
  );
}

const ControlsBar = ({ children }: { children: ReactNode }) => (
  <TopBarSecondary className="min-h-13 gap-2 border-b">{children}</TopBarSecondary>
);

function LoanViewControlsContent({ nav, ...scope }: LoanViewControlsProps) {
  const { viewId } = useParams();
  const view = useLoanViews(scope).find(({ _id }) => _id === viewId);
  const context = getLoanListContext(usePathname());
  const table = useLoanFilterTable(view);
  const { isChosen, setDisplay } = useLoanDisplay(view, context.view);
  // The page below says that there is no such view.
  if (viewId !== undefined && !view) return null;
  return (
    <table.AppTable>
      <ControlsBar>
        {nav}
        <table.FilterButton />
        <table.DisplayButton onReset={!view && isChosen ? () => void setDisplay(null) : undefined} />
      </ControlsBar>
      <FilterFault />
      <table.FilterRow className={LOAN_FILTER_BAR}>
        <SaveLoanViewButton view={view} />
      </table.FilterRow>
    </table.AppTable>
  );
}
