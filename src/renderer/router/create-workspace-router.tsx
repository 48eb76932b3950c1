import { AppLayout } from "@/app/app-layout";
import { pages } from "../routes/pages";
import { slots } from "../routes/slots";
import { collectPreloads } from "./collect-preloads";
import { createDesktopRouter, type DesktopRouter } from "./router";

export function createWorkspaceRouter(): DesktopRouter {
  const prepareFrame = () => void collectPreloads(<AppLayout />);
  const router = createDesktopRouter({ pages, slots, prepareFrame });
  // The code of the first screen comes while the connection is still being signed in.
  void router.loadFirstScreen();
  return router;
}
