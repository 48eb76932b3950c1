import { Button } from "@velto/ui/components/button";
import { TriangleExclamation } from "@velto/ui/components/icons/16px/triangle-exclamation";
import { useQueryState } from "nuqs";
import { findFilterFault } from "./find-filter-fault";
import { loanFiltersParser } from "./search-params";
import { useLocation } from "@/lib/navigation/router-context";

/** Says why the filters of an address have no effect, and takes out those that can't be used. */
export function FilterFault() {
  const text = useLocation().search["filters"];
  const [, setFilters] = useQueryState("filters", loanFiltersParser);
  const fault = text === undefined ? undefined : findFilterFault(String(text));
  if (!fault) return null;
  return (
    <div role="alert" className="mx-3 my-2 flex items-center gap-2 rounded-xl border bg-muted px-3 py-2 text-sm">
      <TriangleExclamation className="size-4 shrink-0 text-warning" />
      <p className="min-w-0 flex-1">{fault.message} All loans are shown.</p>
      <Button variant="outline" size="sm" onClick={() => void setFilters(fault.usable)}>
        {fault.usable.length > 0 ? "Use the Others" : "Remove Filters"}
      </Button>
    </div>
  );
}
