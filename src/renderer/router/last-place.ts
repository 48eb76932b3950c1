import { useEffect } from "react";
import { sessionIdentity, useShownSession } from "@/lib/auth/use-auth";
import type { RouteLocation } from "@/lib/navigation/location";
import type { Router } from "@/lib/navigation/router-context";

// A window that is loaded anew shows the page that it had. Only for the same session, and not after a crash: the page may
// have caused it. The storage ends with the window, so that a new start begins with the member's own first screen.

const KEY = "last-place";

interface LastPlace {
  identity: string;
  location: RouteLocation;
}

/** Until the screen is there, the window may be loaded once more. */
let arrive = () => {};

export function takeLastPlace(identity: string): RouteLocation | undefined {
  const kept = sessionStorage.getItem(KEY);
  sessionStorage.removeItem(KEY);
  if (kept === null) return undefined;
  const place = JSON.parse(kept) as LastPlace;
  if (place.identity !== identity) return undefined;
  const putBack = () => sessionStorage.setItem(KEY, kept);
  window.addEventListener("pagehide", putBack);
  arrive = () => window.removeEventListener("pagehide", putBack);
  return place.location;
}

export function useLastPlace(router: Router): void {
  const identity = sessionIdentity(useShownSession());
  useEffect(() => {
    if (!identity) return;
    arrive();
    const keep = () => {
      const place: LastPlace = { identity, location: router.state().location };
      sessionStorage.setItem(KEY, JSON.stringify(place));
    };
    window.addEventListener("pagehide", keep);
    return () => window.removeEventListener("pagehide", keep);
  }, [router, identity]);
}
