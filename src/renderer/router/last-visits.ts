import { useEffect } from "react";
import { sessionIdentity, useShownSession } from "@/lib/auth/use-auth";
import { locationHref } from "@/lib/navigation/location";
import type { DesktopRouter, Visits } from "./router";

// A window that is loaded anew shows the page that it had, for the same session. The storage ends with the window, so that
// a new start begins with the member's own first screen.

const KEY = "last-visits";

interface LastVisits extends Visits {
  identity: string;
  /** The window was left in order. Otherwise it has crashed, or hung. */
  isLeft?: boolean;
  /** Where the window went on after a crash. If it breaks there once more, the page is to blame, and isn't opened again. */
  suspect?: string | undefined;
}

/** A page that has stood as long as this didn't cause the crash. */
const LONG_ENOUGH = 60_000;

/** Pages on the way back that are kept. All of them, written with each step, would make a long day slow. */
const WAY_BACK = 100;

function visitsOf(router: DesktopRouter): Visits {
  const { history, index } = router.visits();
  const first = Math.max(0, index - WAY_BACK);
  return { history: history.slice(first), index: index - first };
}

function read(): LastVisits | undefined {
  const kept = sessionStorage.getItem(KEY);
  return kept === null ? undefined : (JSON.parse(kept) as LastVisits);
}
const write = (last: LastVisits) => sessionStorage.setItem(KEY, JSON.stringify(last));

function markLeft(): void {
  const last = read();
  if (last) write({ ...last, isLeft: true });
}

export function takeLastVisits(identity: string): Visits | undefined {
  window.addEventListener("pagehide", markLeft);
  const last = read();
  if (!last) return undefined;
  const { isLeft = false, ...visits } = last;
  const page = locationHref(last.history[last.index]!);
  if (last.identity !== identity || (!isLeft && last.suspect === page)) {
    sessionStorage.removeItem(KEY);
    return undefined;
  }
  write(isLeft ? visits : { ...visits, suspect: page });
  return last;
}

export function useLastVisits(router: DesktopRouter): void {
  const identity = sessionIdentity(useShownSession());
  useEffect(() => {
    if (!identity) return undefined;
    const keep = () => write({ identity, ...visitsOf(router), suspect: read()?.suspect });
    keep();
    const stop = router.subscribe(keep);
    const timer = setTimeout(() => write({ identity, ...visitsOf(router) }), LONG_ENOUGH);
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [router, identity]);
}
