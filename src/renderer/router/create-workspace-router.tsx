import { AppLayout } from "@/app/frame/app-layout";
import { pages } from "../routes/pages";
import { slots } from "../routes/slots";
import { collectPreloads } from "./collect-preloads";
import { createDesktopRouter, type DesktopRouter, loadFirstScreen } from "./router";

// It comes while the session is read and the connection signed in.
void loadFirstScreen(pages, slots);

export function createWorkspaceRouter(): DesktopRouter {
  return createDesktopRouter({ pages, slots, prepareFrame: () => void collectPreloads(<AppLayout />) });
}
