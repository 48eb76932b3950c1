import { Button } from "@velto/ui/components/button";
import { useNewViewHref } from "./use-new-view-href";
import type { SavedLoanView } from "./saved-views";
import { Link } from "@/lib/navigation/link";

/** Leads to the page that makes a view of the filtered list. */
export function SaveLoanViewButton({ view }: { view?: SavedLoanView }) {
  return (
    <Button variant="outline" size="sm" className="rounded-full" render={<Link href={useNewViewHref(view)} />}>
      Save
    </Button>
  );
}
