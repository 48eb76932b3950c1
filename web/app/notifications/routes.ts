import { api } from "@velto/backend/convex/_generated/api";
import { main } from "@/app/frame/levels";
import { queryPreload } from "@/lib/data/preloads";
import { writeSearch } from "@/lib/navigation/location";
import { type FeatureRoutes, leadsTo } from "@/lib/navigation/routes";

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
  preloads: [queryPreload(api.notificationEvents.getUnreadCount, {})],
};
