import { api } from "@velto/backend/convex/_generated/api";
import { useListSelection } from "@/app/frame/inspector/use-list-selection";
import { useFastPaginatedQuery } from "@/lib/data/paginated-queries";
import { queryPreload } from "@/lib/data/preloads";

export const PAGE_SIZE = 20;

/** Started by every screen that shows the history. */
export const firstCalls = queryPreload(api.voiceCalls.list, { paginationOpts: { cursor: null, numItems: PAGE_SIZE } });

/** The member's own calls, newest first, with the selected one. */
export function useVoiceCallHistory() {
  const history = useFastPaginatedQuery(api.voiceCalls.list);
  const [selectedId, select] = useListSelection("callId", history.results[0]?._id ?? "");
  return { ...history, selectedId, select };
}
