import { crumbs, later } from "@/app/frame/levels";
import { type FeatureRoutes, screen } from "@/lib/navigation/routes";

const onlyCrumb = screen(() => import("@/app/frame/crumbs/crumbs-pages"), "CrumbsTasksPage");

export const taskRoutes: FeatureRoutes = {
  pages: [later("/tasks")],
  crumbs: [crumbs("/tasks", onlyCrumb)],
};
