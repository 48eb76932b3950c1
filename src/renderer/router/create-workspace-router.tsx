import { AppLayout } from "@/app/frame/app-layout";
import { framePreloads, pages, slots } from "../routes";
import { collectPreloads } from "./collect-preloads";
import { findHome } from "./find-home";
import { takeLastVisits } from "./last-visits";
import { createDesktopRouter, type DesktopRouter, loadScreen } from "./router";

// Loads while the session is read and the connection is signed in.
void loadScreen(pages, slots);

/** Loads the code of the loan page, whichever loan is opened first. */
const ANY_LOAN = "/loans/-";

/** `identity` identifies the session. */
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
