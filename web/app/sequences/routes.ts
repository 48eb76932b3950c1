import { api } from "@velto/backend/convex/_generated/api";
import { later, main } from "@/app/frame/levels";
import { queryPreload } from "@/lib/data/preloads";
import { type FeatureRoutes, leadsTo } from "@/lib/navigation/routes";

export const sequenceRoutes: FeatureRoutes = {
  pages: [
    { path: "/sequences", component: leadsTo(() => "/workspace/sequences"), layouts: [main] },
    later("/workspace/sequences"),
    later("/workspace/sequences/:sequenceId"),
  ],
  preloads: [queryPreload(api.sequenceDialTasks.getMine, {})],
};
