import { useEffect } from "react";
import { sessionIdentity, useShownSession } from "@/lib/auth/use-auth";
import { locationHref } from "@/lib/navigation/location";
import type { DesktopRouter, Visits } from "./router";

// When a window reloads in the same session, it opens the page that it had. The storage ends with the window, so a new
// start opens the member's own first screen.

const KEY = "last-visits";

interface LastVisits extends Visits {
  identity: string;
  /** The window was closed in order. Otherwise it had crashed or hung. */
  isLeft?: boolean;
  /**
   * The page that was reopened after a crash. If the window crashes there again, that page is the likely cause and
   * isn't reopened.
   */
  suspect?: string | undefined;
}

/** A page that was open this long didn't cause the crash. */
const LONG_ENOUGH = 60_000;

/** How many earlier pages are kept. Writing all of them at each step would slow down a long day. */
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
