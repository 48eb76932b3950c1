import { Layers16 } from "@velto/ui/components/icons/16px/layers";
import type { SavedLoanView } from "@/lib/loans/saved-views";

/** The face of a saved view. */
export function LoanViewIcon({ icon, className }: { icon: SavedLoanView["icon"]; className?: string }) {
  return <Layers16 aria-hidden="true" className={className} />;
}
