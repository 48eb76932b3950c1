import type { LoanTableDisplay } from "@velto/loan/views/display";
import { activeLoanFilters } from "@velto/loan/views/filters";
import type { LoanListView } from "@velto/loan/views/views";
import { useQueryState } from "nuqs";
import { useLoanListNow } from "./use-loan-list-now";
import type { LoanGrouping } from "./loan-groups";
import { loanListRequest } from "./list-request";
import type { LoanListScope } from "./scope";
import { loanDisplayParser, loanFiltersParser } from "./search-params";
import { LoansList } from "./loans-list";
import type { LoansTableProps } from "./loans-table";

interface LoansPageClientProps
  extends LoanListScope, Pick<LoansTableProps, "emptyTitle" | "emptyDescription" | "emptyAction"> {
  view: LoanListView;
  /** Applies while no display is chosen. */
  groupBy: LoanGrouping;
  /** Time at which the Closed list was first read. */
  nowTimestamp?: number;
  /** Display of a list whose address names none. */
  displayDefault?: LoanTableDisplay;
}

const NO_MATCH = {
  emptyTitle: "No Matching Loans",
  emptyDescription: "Try changing the filters.",
  emptyAction: undefined,
};

/** The loans of one tab, with the filters and the display of its address. */
export function LoansPageClient({
  view,
  teamIdentifier,
  workspace,
  nowTimestamp,
  displayDefault,
  ...list
}: LoansPageClientProps) {
  const now = useLoanListNow(view, nowTimestamp);
  const [filters] = useQueryState("filters", loanFiltersParser);
  const [chosen] = useQueryState("display", loanDisplayParser);
  const active = activeLoanFilters(filters);
  const request = loanListRequest({
    view,
    filters: active,
    display: chosen ?? displayDefault,
    nowTimestamp: now,
    scope: { teamIdentifier, workspace },
  });
  // The tab may well have loans that the filters hide. The preview of a view says so itself.
  const texts = active.length > 0 && list.emptyTitle !== NO_MATCH.emptyTitle && NO_MATCH;
  return <LoansList request={request} {...list} {...texts} />;
}
