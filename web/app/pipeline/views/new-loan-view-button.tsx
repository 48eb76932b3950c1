import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { useQueryState } from "nuqs";
import { useFastQuery } from "@/lib/data/queries";
import { getLoanListContext } from "@/app/pipeline/list/scope";
import { getActiveLoanFilters, loanDisplayParser, loanFiltersParser } from "@/app/pipeline/list/search-params";
import { usePathname } from "@/lib/navigation/router-context";
import { isWorkspaceAdmin } from "@/app/pipeline/pages/admin-workspace";
import { openSaveLoanView } from "./save-loan-view-modal";

/** Makes a view of the list that the member is looking at. */
export function NewLoanViewButton() {
  const context = getLoanListContext(usePathname());
  const { role } = useFastQuery(api.organizationMemberships.getSelf, {});
  const [filters] = useQueryState("filters", loanFiltersParser);
  const [display] = useQueryState("display", loanDisplayParser);
  if (context.initialScope === "organization" && !isWorkspaceAdmin(role)) return null;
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
