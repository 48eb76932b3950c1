import { type ReactNode, Suspense } from "react";
import { LOAN_FILTER_BAR } from "@/app/pipeline/list/loan-list-look";
import { TopBarSecondary } from "@/app/frame/top-bar/top-bar";
import { useLoanDisplay, useLoanFilterTable } from "@/app/pipeline/list/use-loan-filter-table";
import { useLoanViews } from "./use-loan-views";
import type { SavedLoanView } from "./saved-views";
import { getLoanListContext, type LoanListScope } from "@/app/pipeline/list/scope";
import { useParams, usePathname } from "@/lib/navigation/router-context";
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
  <TopBarSecondary className="gap-2">{children}</TopBarSecondary>
);

/** Only a saved view's own page has to wait for the views: elsewhere the bar stands at once, and stays. */
function LoanViewControlsContent(props: LoanViewControlsProps) {
  const { viewId } = useParams();
  return viewId === undefined ? <Controls {...props} /> : <SavedViewControls id={String(viewId)} {...props} />;
}

function SavedViewControls({ id, ...props }: LoanViewControlsProps & { id: string }) {
  const view = useLoanViews(props).find(({ _id }) => _id === id);
  // Otherwise the page below says that there is no such view.
  return view && <Controls view={view} {...props} />;
}

function Controls({ nav, view }: LoanViewControlsProps & { view?: SavedLoanView }) {
  const context = getLoanListContext(usePathname());
  const table = useLoanFilterTable(view);
  const { isChosen, setDisplay } = useLoanDisplay(view, context.view);
  return (
    <table.AppTable>
      <ControlsBar>
        {nav}
        <table.FilterButton />
        <table.DisplayButton onReset={!view && isChosen ? () => void setDisplay(null) : undefined} />
      </ControlsBar>
      <table.FilterRow className={LOAN_FILTER_BAR}>
        <Suspense>
          <SaveLoanViewButton view={view} />
        </Suspense>
      </table.FilterRow>
    </table.AppTable>
  );
}
