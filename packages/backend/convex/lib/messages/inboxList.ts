import type { PaginationOptions } from "convex/server";
import type { QueryCtx } from "../../_generated/server";
import type { Caller } from "../caller";
import { inTime, pageOf } from "../paging";
import type { Item } from "./conversations";

const LONGEST_SEARCH = 200;
/** The texts of letters with accents take twice the room, and a hosted deployment reads 16 MB at once. */
const SEARCHED = 3000;

interface Wanted {
  archived?: boolean;
  kind?: Item["kind"];
  search?: string;
  unreadOnly?: boolean;
  paginationOpts: PaginationOptions;
}

/** The member's own entries, newest activity first. */
export async function listInbox(
  { db, caller }: QueryCtx & { caller: Caller },
  { archived = false, kind, search = "", unreadOnly = false, paginationOpts }: Wanted,
) {
  const entries = db
    .query("inboxItems")
    .withIndex("by_membershipId_archived_activityAt", (q) =>
      q.eq("membershipId", caller.membership._id).eq("archived", archived),
    )
    .order("desc")
    .filter((q) =>
      q.and(
        kind === undefined ? true : q.eq(q.field("kind"), kind),
        unreadOnly ? q.eq(q.field("isUnread"), true) : true,
      ),
    );
  const needle = search.trim().slice(0, LONGEST_SEARCH).toLowerCase();
  if (!needle) return entries.paginate(inTime(paginationOpts));
  const found = (await entries.take(SEARCHED)).filter(({ searchText }) => searchText.includes(needle));
  return pageOf(found, paginationOpts);
}
