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

export function takeLastPlace(identity: string): RouteLocation | undefined {
  const kept = sessionStorage.getItem(KEY);
  sessionStorage.removeItem(KEY);
  const place = kept === null ? undefined : (JSON.parse(kept) as LastPlace);
  return place?.identity === identity ? place.location : undefined;
}

export function useLastPlace(router: Router): void {
  const identity = sessionIdentity(useShownSession());
  useEffect(() => {
    if (!identity) return;
    const keep = () => {
      const place: LastPlace = { identity, location: router.state().location };
      sessionStorage.setItem(KEY, JSON.stringify(place));
    };
    window.addEventListener("pagehide", keep);
    return () => window.removeEventListener("pagehide", keep);
  }, [router, identity]);
}
