import { crumbs, inspector, main } from "@/app/frame/levels";
import { writeSearch } from "@/lib/navigation/location";
import { type FeatureRoutes, leadsTo, type Level, screen } from "@/lib/navigation/routes";

const selectionKey = "meetingId";

const list = () => import("./list/meetings-page");
const beside = () => import("./inspector/meetings-inspector-page");
const onlyCrumb = screen(() => import("@/app/frame/crumbs/crumbs-pages"), "MeetingsCrumbsPage");

const layouts: Level[] = [
  main,
  { component: screen(list, "MeetingsLayout"), loading: screen(list, "MeetingsLoading") },
];

export const meetingRoutes: FeatureRoutes = {
  pages: [
    { path: "/meetings", component: screen(list, "MeetingsPage"), layouts, selectionKey },
    { path: "/meetings/past", component: screen(list, "PastMeetingsPage"), layouts, selectionKey },
    {
      path: "/meetings/:meetingId",
      component: leadsTo(
        ({ params, searchParams }) =>
          `/meetings${writeSearch({ meetingId: params["meetingId"], q: searchParams["q"] })}`,
      ),
      layouts: [main],
    },
  ],
  inspector: [
    inspector("/meetings", screen(beside, "MeetingsInspectorPage")),
    inspector("/meetings/past", screen(beside, "PastMeetingsInspectorPage")),
  ],
  crumbs: [crumbs("/meetings", onlyCrumb), crumbs("/meetings/:meetingId", onlyCrumb)],
};
