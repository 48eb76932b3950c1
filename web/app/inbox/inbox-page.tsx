import { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";
import type { ReactNode } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { useFastPart } from "@/lib/data/queries";
import type { SearchRecord } from "@/lib/navigation/location";
import type { SmsViewer } from "./data/rows";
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

/** How much is unread changes with each text, and would have all of the inbox drawn anew. */
const viewerOf = ({
  unreadConversationCount: _conversations,
  unreadMessageCount: _messages,
  ...viewer
}: FunctionReturnType<typeof api.sms.viewer>): SmsViewer => viewer;

function InboxPageClient() {
  const viewer = useFastPart(api.sms.viewer, viewerOf);
  // Another membership has another inbox.
  return <UnifiedInbox key={viewer.membershipId} viewer={viewer} />;
}
