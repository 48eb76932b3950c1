import { useEffect } from "react";
import { sessionIdentity, useShownSession } from "@/lib/auth/use-auth";
import type { DesktopRouter, Visits } from "./router";

// A window that is loaded anew shows the page that it had. Only for the same session, and not after a crash: the page may
// have caused it. The storage ends with the window, so that a new start begins with the member's own first screen.

const KEY = "last-visits";

interface LastVisits extends Visits {
  identity: string;
}

/** Until the screen is there, the window may be loaded once more. */
let arrive = () => {};

export function takeLastVisits(identity: string): Visits | undefined {
  const kept = sessionStorage.getItem(KEY);
  sessionStorage.removeItem(KEY);
  if (kept === null) return undefined;
  const last = JSON.parse(kept) as LastVisits;
  if (last.identity !== identity) return undefined;
  const putBack = () => sessionStorage.setItem(KEY, kept);
  window.addEventListener("pagehide", putBack);
  arrive = () => window.removeEventListener("pagehide", putBack);
  return last;
}

export function useLastVisits(router: DesktopRouter): void {
  const identity = sessionIdentity(useShownSession());
  useEffect(() => {
    if (!identity) return;
    arrive();
    const keep = () => {
      const last: LastVisits = { identity, ...router.visits() };
      sessionStorage.setItem(KEY, JSON.stringify(last));
    };
    window.addEventListener("pagehide", keep);
    return () => window.removeEventListener("pagehide", keep);
  }, [router, identity]);
}
