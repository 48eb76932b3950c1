import { api } from "@velto/backend/convex/_generated/api";
import { useQueryState } from "nuqs";
import { useFastQuery } from "@/lib/data/queries";
import { serializeNewLoanView } from "./new-view-params";
import { getLoanScope } from "@velto/loan/views/views";
import { getEffectiveLoanViewFilters, type SavedLoanView } from "./saved-views";
import { getLoanListContext } from "@/app/pipeline/list/scope";
import { loanFiltersParser } from "@/app/pipeline/list/search-params";
import { usePathname } from "@/lib/navigation/router-context";
import { useLoanDisplay } from "@/app/pipeline/list/use-loan-filter-table";

/** Address of the page that makes a view of the list as it is filtered now. */
export function useNewViewHref(view?: SavedLoanView): string {
  const context = getLoanListContext(usePathname());
  const teams = useFastQuery(api.teams.listForOrg, {});
  const [filters] = useQueryState("filters", loanFiltersParser);
  const { display } = useLoanDisplay(view, context.view);
  const team = view?.teamId ? teams.find(({ _id }) => _id === view.teamId)?.identifier : context.teamIdentifier;
  const loanScope = view ? getLoanScope(view) : context.loanScope;
  const search = serializeNewLoanView({
    display,
    filters: getEffectiveLoanViewFilters(view, filters),
    saveTo: team ? `team:${team}` : loanScope === "organization" ? "workspace" : "personal",
    source: view?.loanView ?? context.view,
  });
  return `/workspace/views/new${search}`;
}
