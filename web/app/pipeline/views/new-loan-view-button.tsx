import { Button } from "@velto/ui/components/button";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { useQueryState } from "nuqs";
import { getLoanListContext } from "@/app/pipeline/list/scope";
import { getActiveLoanFilters, loanDisplayParser, loanFiltersParser } from "@/app/pipeline/list/search-params";
import { usePathname } from "@/lib/navigation/router-context";
import { useRights } from "@/lib/rights/use-rights";
import { openSaveLoanView } from "./save-loan-view-modal";

/** Makes a view of the list that the member is looking at. */
export function NewLoanViewButton() {
  const context = getLoanListContext(usePathname());
  const { mayAdminister } = useRights();
  const [filters] = useQueryState("filters", loanFiltersParser);
  const [display] = useQueryState("display", loanDisplayParser);
  if (context.initialScope === "organization" && !mayAdminister) return null;
  const open = () =>
    openSaveLoanView("New View", {
      ...context,
      filters: getActiveLoanFilters(filters),
      display: display ?? undefined,
    });
  return (
    <Button variant="ghost" size="sm" onClick={open}>
      <Plus />
      New View
    </Button>
  );
}
