import { parseAsString } from "nuqs";
import { writeSearch } from "@/lib/navigation/location";
import { createSearchParamsCache } from "@/lib/navigation/search-params";

export type MeetingsTab = "upcoming" | "past";

const text = parseAsString.withDefault("");

/** The chosen meeting and the search text. */
export const meetingsSearchParams = { meetingId: text, q: text };

export const meetingsSearchParamsCache = createSearchParamsCache(meetingsSearchParams);

export const MEETINGS_PATHS: Record<MeetingsTab, string> = { upcoming: "/meetings", past: "/meetings/past" };

export const meetingsHref = (path: string, { meetingId, q }: { meetingId?: string; q?: string }): string =>
  path + writeSearch({ meetingId: meetingId || undefined, q: q || undefined });

export const PAGE = 20;
const STEP = 5 * 60_000;

/**
 * The arguments of a list of meetings. The time is that of the visit, rounded to some minutes: so list and inspector
 * share one query, choosing a meeting loads nothing again, and a meeting that has just begun is still listed.
 */
export function meetingsRequest(tab: MeetingsTab, q: string, now = Date.now()) {
  const searchQuery = q.trim() || undefined;
  const list = { nowDate: now - (now % STEP), tab, ...(searchQuery && { searchQuery }) };
  return { list, firstPage: { ...list, paginationOpts: { cursor: null, numItems: PAGE } } };
}
