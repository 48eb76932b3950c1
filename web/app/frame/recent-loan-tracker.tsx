import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import { useEffect, useEffectEvent, useRef } from "react";
import { optimistic } from "@/lib/data/optimistic";
import { useFastQuery } from "@/lib/data/queries";
import { normalizeLoanKey } from "@/lib/names/loan-route";
import { usePathname } from "@/lib/navigation/router-context";

const LOAN_PATH = /^\/loans\/([^/]+)(?:\/|$)/;

/** A loan that is known already moves to the front at once. */
const moveToFront = optimistic<{ loanKey: string }>((store, { loanKey }) => {
  const list = store.getQuery(api.recentlyViewedLoans.listMine, {});
  const loan = list?.find(({ identifier }) => normalizeLoanKey(identifier) === loanKey);
  if (!list || !loan) return;
  const others = list.filter(({ loanId }) => loanId !== loan.loanId);
  store.setQuery(api.recentlyViewedLoans.listMine, {}, [{ ...loan, viewedAt: Date.now() }, ...others]);
});

/** Notes which loans the member opens, each arrival once. */
export function RecentLoanTracker() {
  useFastQuery(api.recentlyViewedLoans.listMine);
  const recordView = useMutation(api.recentlyViewedLoans.recordView).withOptimisticUpdate(moveToFront);
  const loanKey = normalizeLoanKey(LOAN_PATH.exec(usePathname())?.[1]);
  const lastRecorded = useRef<string>(undefined);

  const record = useEffectEvent(() => {
    if (!loanKey || document.visibilityState !== "visible" || loanKey === lastRecorded.current) return;
    lastRecorded.current = loanKey;
    recordView({ loanKey }).catch(() => {
      // Not the member's concern: the next check tries again.
      if (lastRecorded.current === loanKey) lastRecorded.current = undefined;
    });
  });

  useEffect(() => {
    if (!loanKey) lastRecorded.current = undefined;
    record();
    document.addEventListener("visibilitychange", record);
    window.addEventListener("focus", record);
    window.addEventListener("online", record);
    return () => {
      document.removeEventListener("visibilitychange", record);
      window.removeEventListener("focus", record);
      window.removeEventListener("online", record);
    };
  }, [loanKey]);
  return null;
}
