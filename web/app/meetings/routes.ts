import { crumbs, later, main } from "@/app/frame/levels";
import { writeSearch } from "@/lib/navigation/location";
import { type FeatureRoutes, leadsTo, screen } from "@/lib/navigation/routes";

const selectionKey = "meetingId";

const onlyCrumb = screen(() => import("@/app/frame/crumbs/crumbs-pages"), "MeetingsCrumbsPage");

export const meetingRoutes: FeatureRoutes = {
  pages: [
    { ...later("/meetings"), selectionKey },
    { ...later("/meetings/past"), selectionKey },
    {
      path: "/meetings/:meetingId",
      component: leadsTo(
        ({ params, searchParams }) =>
          `/meetings${writeSearch({ meetingId: params["meetingId"], q: searchParams["q"] })}`,
      ),
      layouts: [main],
    },
  ],
  crumbs: [crumbs("/meetings", onlyCrumb), crumbs("/meetings/:meetingId", onlyCrumb)],
};
