import { AppLayout } from "@/app/frame/app-layout";
import { framePreloads, pages, slots } from "../routes";
import { collectPreloads } from "./collect-preloads";
import { createDesktopRouter, type DesktopRouter, loadFirstScreen } from "./router";

// It comes while the session is read and the connection signed in.
void loadFirstScreen(pages, slots);

export function createWorkspaceRouter(): DesktopRouter {
  return createDesktopRouter({
    pages,
    slots,
    prepareFrame: () => void collectPreloads(<AppLayout preloads={framePreloads} />),
  });
}
