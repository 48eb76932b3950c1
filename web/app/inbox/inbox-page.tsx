import { api } from "@velto/backend/convex/_generated/api";
import type { ReactNode } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { useFastQuery } from "@/lib/data/queries";
import type { SearchRecord } from "@/lib/navigation/location";
import { INBOX_TOP, inboxListArgs, inboxSearchParamsCache } from "./inbox-params";
import { InboxSkeleton } from "./list/inbox-skeletons";
import { UnifiedInbox } from "./unified-inbox";

export const InboxLayout = preloadable(function InboxLayout({ children }: { children?: ReactNode }) {
  return <div className="flex min-h-0 flex-1 flex-col overflow-hidden">{children}</div>;
});

export const InboxLoading = InboxSkeleton;

/** Text messages and e-mail in one list. */
export const InboxPage = preloadable(function InboxPage({ searchParams }: { searchParams?: SearchRecord }) {
  const list = inboxListArgs(inboxSearchParamsCache.parse(searchParams));
  return (
    <PreloadBoundary
      preloads={[
        queryPreload(api.inbox.list, { ...list, paginationOpts: { cursor: null, numItems: INBOX_TOP } }),
        queryPreload(api.sms.viewer, {}),
        queryPreload(api.messageTemplates.listMine, { paginationOpts: { cursor: null, numItems: 20 } }),
      ]}
    >
      <InboxPageClient />
    </PreloadBoundary>
  );
});

function InboxPageClient() {
  const viewer = useFastQuery(api.sms.viewer);
  // Another membership has another inbox: start anew.
  return <UnifiedInbox key={viewer.membershipId} viewer={viewer} />;
}
