import { api } from "@velto/backend/convex/_generated/api";
import { crumbs, main } from "@/app/frame/levels";
import { queryPreload } from "@/lib/data/preloads";
import { writeSearch } from "@/lib/navigation/location";
import { type FeatureRoutes, leadsTo, screen } from "@/lib/navigation/routes";

const text = (value: unknown): string | undefined => (typeof value === "string" && value !== "" ? value : undefined);
const toInbox = leadsTo(
  ({ searchParams }) => `/inbox${writeSearch({ conversationId: text(searchParams["conversationId"]) })}`,
);

const inbox = () => import("./inbox-page");
const onlyCrumb = screen(() => import("@/app/frame/crumbs/crumbs-pages"), "CrumbsInboxPage");

export const inboxRoutes: FeatureRoutes = {
  pages: [
    {
      path: "/inbox",
      component: screen(inbox, "InboxPage"),
      layouts: [main, { component: screen(inbox, "InboxLayout"), loading: screen(inbox, "InboxLoading") }],
    },
    { path: "/messages", component: toInbox, layouts: [main] },
    { path: "/messages/*path", component: toInbox, layouts: [main] },
  ],
  crumbs: [crumbs("/inbox", onlyCrumb), crumbs("/messages")],
  preloads: [queryPreload(api.sms.viewer, {}), queryPreload(api.inbox.getUnreadCount, {})],
};
