import { AppLayout } from "@/app/frame/app-layout";
import { framePreloads, pages, slots } from "../routes";
import { collectPreloads } from "./collect-preloads";
import { findHome } from "./find-home";
import { createDesktopRouter, type DesktopRouter, loadFirstScreen } from "./router";

// It comes while the session is read and the connection signed in.
void loadFirstScreen(pages, slots);

export function createWorkspaceRouter(): DesktopRouter {
  return createDesktopRouter({
    pages,
    slots,
    findHome,
    prepareFrame: () => void collectPreloads(<AppLayout preloads={framePreloads} />),
  });
}
