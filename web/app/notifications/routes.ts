import { api } from "@velto/backend/convex/_generated/api";
import { main } from "@/app/frame/levels";
import { queryPreload } from "@/lib/data/preloads";
import { writeSearch } from "@/lib/navigation/location";
import { type FeatureRoutes, leadsTo } from "@/lib/navigation/routes";
import { NOTIFICATIONS_PAGE } from "./notifications-page-size";

export const notificationRoutes: FeatureRoutes = {
  pages: [
    {
      path: "/notifications",
      component: leadsTo(({ searchParams }) => {
        const { notificationId } = searchParams;
        const isNamed = typeof notificationId === "string" && notificationId !== "";
        return `/inbox${writeSearch(isNamed ? { notificationId } : { notifications: "true" })}`;
      }),
      layouts: [main],
    },
  ],
  preloads: [
    queryPreload(api.notificationEvents.getUnreadCount, {}),
    // The list opens with these.
    queryPreload(api.notificationEvents.list, {
      includePhone: true,
      unreadOnly: true,
      paginationOpts: { cursor: null, numItems: NOTIFICATIONS_PAGE },
    }),
  ],
};
