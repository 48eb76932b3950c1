import { AppScrollable } from "@velto/ui/components/app-scrollable";
import type { ReactNode } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary } from "@/lib/data/preloads";
import { CallsList } from "./calls-list";
import { CallsListSkeleton } from "./calls-list-skeleton";
import { firstCalls, PAGE_SIZE, useVoiceCallHistory } from "./use-voice-call-history";

export const CallsLayout = preloadable(function CallsLayout({ children }: { children?: ReactNode }) {
  return <AppScrollable className="px-2 py-3">{children}</AppScrollable>;
});

export const CallsLoading = CallsListSkeleton;

/** The member's telephone calls. */
export const CallsPage = preloadable(function CallsPage() {
  return (
    <PreloadBoundary preloads={[firstCalls]}>
      <CallsPageClient />
    </PreloadBoundary>
  );
});

function CallsPageClient() {
  const { results, status, isLoading, loadMore, selectedId, select } = useVoiceCallHistory();
  return (
    <CallsList
      results={results}
      isLoading={isLoading}
      hasNextPage={status === "CanLoadMore"}
      onLoadMore={() => loadMore(PAGE_SIZE)}
      selectedCallId={selectedId}
      onSelect={select}
    />
  );
}
