import type { LoanListView } from "@velto/loan/views/views";
import { useEffect, useState } from "react";

const MINUTE = 60_000;

/** End of the Closed list's 30 days, which moves with the clock; other lists keep the value they are given. */
export function useLoanListNow(view: LoanListView, initial?: number): number | undefined {
  const [now, setNow] = useState(initial);
  const isMoving = view === "closed";
  useEffect(() => {
    if (!isMoving) return;
    const timer = setInterval(() => setNow(Date.now()), MINUTE);
    return () => clearInterval(timer);
  }, [isMoving]);
  return isMoving ? now : initial;
}
