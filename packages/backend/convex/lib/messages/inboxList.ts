import type { PaginationOptions } from "convex/server";
import type { QueryCtx } from "../../_generated/server";
import type { Caller } from "../caller";
import { pageWhere } from "../paging";
import type { Item } from "./conversations";

const LONGEST_SEARCH = 200;

interface Wanted {
  archived?: boolean;
  kind?: Item["kind"];
  search?: string;
  unreadOnly?: boolean;
  paginationOpts: PaginationOptions;
}

/**
 * Each choice has an index of its own. A filter would read thirty thousand letters before it came to the first text of a
 * member who gets both.
 */
function entriesOf(
  { db, caller }: QueryCtx & { caller: Caller },
  { archived = false, kind, unreadOnly = false }: Wanted,
) {
  const entries = db.query("inboxItems");
  const id = caller.membership._id;
  if (unreadOnly && kind)
    return entries.withIndex("by_membershipId_archived_isUnread_kind_activityAt", (q) =>
      q.eq("membershipId", id).eq("archived", archived).eq("isUnread", true).eq("kind", kind),
    );
  if (unreadOnly)
    return entries.withIndex("by_membershipId_archived_isUnread_activityAt", (q) =>
      q.eq("membershipId", id).eq("archived", archived).eq("isUnread", true),
    );
  if (kind)
    return entries.withIndex("by_membershipId_archived_kind_activityAt", (q) =>
      q.eq("membershipId", id).eq("archived", archived).eq("kind", kind),
    );
  return entries.withIndex("by_membershipId_archived_activityAt", (q) =>
    q.eq("membershipId", id).eq("archived", archived),
  );
}

/** The member's own entries, newest activity first. */
export async function listInbox(ctx: QueryCtx & { caller: Caller }, wanted: Wanted) {
  const { search = "", paginationOpts } = wanted;
  const newest = entriesOf(ctx, wanted).order("desc");
  const needle = search.trim().slice(0, LONGEST_SEARCH).toLowerCase();
  if (!needle) return newest.paginate(paginationOpts);
  return pageWhere(newest, ({ searchText }) => searchText.includes(needle), paginationOpts);
}
