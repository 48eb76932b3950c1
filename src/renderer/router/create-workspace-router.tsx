import { AppLayout } from "@/app/app-layout";
import { pages } from "../routes/pages";
import { slots } from "../routes/slots";
import { collectPreloads } from "./collect-preloads";
import { createDesktopRouter, type DesktopRouter } from "./router";

export const createWorkspaceRouter = (): DesktopRouter =>
  createDesktopRouter({ pages, slots, prepareFrame: () => void collectPreloads(<AppLayout />) });
