import { AppLayout } from "@/app/frame/app-layout";
import { framePreloads, pages, slots } from "../routes";
import { collectPreloads } from "./collect-preloads";
import { findHome } from "./find-home";
import { takeLastVisits } from "./last-visits";
import { createDesktopRouter, type DesktopRouter, loadScreen } from "./router";

// It comes while the session is read and the connection signed in.
void loadScreen(pages, slots);

/** Whichever loan is opened first, the code of its page should be there. */
const ANY_LOAN = "/loans/-";

/** `identity` is the session's. */
export function createWorkspaceRouter(identity: string): DesktopRouter {
  const router = createDesktopRouter({
    pages,
    slots,
    findHome,
    visited: takeLastVisits(identity),
    prepareFrame: () => void collectPreloads(<AppLayout preloads={framePreloads} />),
  });
  const stop = router.subscribe(() => {
    stop();
    requestIdleCallback(() => void loadScreen(pages, slots, ANY_LOAN));
  });
  return router;
}
