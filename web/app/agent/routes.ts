import { api } from "@velto/backend/convex/_generated/api";
import { later } from "@/app/frame/levels";
import { queryPreload } from "@/lib/data/preloads";
import type { FeatureRoutes } from "@/lib/navigation/routes";

export const agentRoutes: FeatureRoutes = {
  pages: [later("/chat"), later("/chat/:chatId")],
  preloads: [
    queryPreload(api.chats.list, { paginationOpts: { cursor: null, numItems: 20 } }),
    queryPreload(api.chats.getPending, {}),
  ],
};
