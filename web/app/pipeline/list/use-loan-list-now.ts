import type { LoanListView } from "@velto/loan/views/views";
import { useClock } from "@velto/ui/hooks/use-clock";
import { useState } from "react";

const MINUTE = 60_000;

/** End of the Closed list's 30 days, which moves with the clock; other lists keep the value they are given. */
export function useLoanListNow(view: LoanListView, initial?: number): number | undefined {
  const [now, setNow] = useState(initial);
  const isMoving = view === "closed";
  useClock(() => setNow(Date.now()), isMoving && MINUTE);
  return isMoving ? now : initial;
}
