import { Button } from "@velto/ui/components/button";
import { useNewViewHref } from "@/hooks/loans/use-new-view-href";
import type { SavedLoanView } from "@/lib/loans/saved-views";
import { Link } from "@/lib/navigation/link";

/** Leads to the page that makes a view of the filtered list. */
export function SaveLoanViewButton({ view }: { view?: SavedLoanView }) {
  return (
    <Button variant="outline" size="sm" className="rounded-full" render={<Link href={useNewViewHref(view)} />}>
      Save
    </Button>
  );
}
