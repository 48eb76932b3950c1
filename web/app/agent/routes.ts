import { api } from "@velto/backend/convex/_generated/api";
import { only } from "@/app/frame/only";
import { queryPreload } from "@/lib/data/preloads";
import { type FeatureRoutes, type Level, screen } from "@/lib/navigation/routes";

const pages = () => import("./chat-pages");
const layouts: Level[] = [only("mayAskAgent"), { component: screen(() => import("./chat-layout"), "ChatLayout") }];

export const agentRoutes: FeatureRoutes = {
  pages: [
    { path: "/chat", component: screen(pages, "NewChatPage"), layouts },
    { path: "/chat/:chatId", component: screen(pages, "ChatPage"), layouts },
  ],
  preloads: [
    queryPreload(api.chats.list, { paginationOpts: { cursor: null, numItems: 20 } }),
    queryPreload(api.chats.getPending, {}),
  ],
};
