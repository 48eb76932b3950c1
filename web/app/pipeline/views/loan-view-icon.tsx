import { IconPickerIcon } from "@velto/ui/components/icon-picker/value";
import { Layers16 } from "@velto/ui/components/icons/16px/layers";
import { getLoanViewIcon } from "./view-icon";
import type { SavedLoanView } from "./saved-views";

interface LoanViewIconProps {
  icon: SavedLoanView["icon"];
  /** For the tile behind a picked icon. */
  className?: string;
}

/** The face of a saved view. */
export function LoanViewIcon({ icon, className }: LoanViewIconProps) {
  const value = getLoanViewIcon(icon);
  if (value) return <IconPickerIcon value={value} className={className} />;
  return <Layers16 aria-hidden="true" className="size-4" />;
}
