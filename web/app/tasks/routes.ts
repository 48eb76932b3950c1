import { crumbs, main } from "@/app/frame/levels";
import { type FeatureRoutes, screen } from "@/lib/navigation/routes";

const tasks = () => import("./tasks-page");
const onlyCrumb = screen(() => import("@/app/frame/crumbs/crumbs-pages"), "CrumbsTasksPage");

export const taskRoutes: FeatureRoutes = {
  pages: [
    {
      path: "/tasks",
      component: screen(tasks, "TasksPage"),
      layouts: [main, { component: screen(tasks, "TasksLayout"), loading: screen(tasks, "TasksLoading") }],
    },
  ],
  crumbs: [crumbs("/tasks", onlyCrumb)],
};
