import { api } from "@velto/backend/convex/_generated/api";
import type { Id } from "@velto/backend/convex/_generated/dataModel";
import { countContribution, matchesList } from "@velto/notifications/notification-lists";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs, FunctionReturnType } from "convex/server";

type ListArguments = FunctionArgs<typeof api.notificationEvents.list>;
type Page = FunctionReturnType<typeof api.notificationEvents.list>;
export type NotificationRow = Page["page"][number];
type NotificationId = Id<"notificationEvents">;
type Change = Partial<Pick<NotificationRow, "readAt" | "archived">>;

/**
 * Changes a notification wherever it is loaded: in lists, its own record and the unread counts. The order of lists
 * stays.
 */
export function optimisticallyUpdateNotification(
  store: OptimisticLocalStore,
  notificationId: NotificationId,
  change: Change,
): void {
  const before = findCached(store, notificationId);
  if (!before) return;
  const after: NotificationRow = { ...before, ...change, updatedAt: Date.now() };
  store.setQuery(api.notificationEvents.get, { notificationId }, after);

  /** A list loaded in several pages takes in the row once. */
  const served = new Set<string>();
  for (const { args, value } of store.getAllQueries(api.notificationEvents.list)) {
    if (!value) continue;
    const page = withChanged(value.page, after, args);
    const list = listIdentity(args);
    const isNew = matchesList(after, args) && !matchesList(before, args) && !page.includes(after);
    if (isNew && !served.has(list) && isWithin(after, args, { ...value, page })) {
      served.add(list);
      page.push(after);
      page.sort((a, b) => b.lastEventAt - a.lastEventAt || b._creationTime - a._creationTime);
    }
    store.setQuery(api.notificationEvents.list, args, { ...value, page });
  }

  for (const { args, value } of store.getAllQueries(api.notificationEvents.getUnreadCount)) {
    if (value === undefined) continue;
    const difference = countContribution(after, args.includePhone) - countContribution(before, args.includePhone);
    store.setQuery(api.notificationEvents.getUnreadCount, args, Math.max(0, value + difference));
  }
}

function findCached(store: OptimisticLocalStore, notificationId: NotificationId): NotificationRow | undefined {
  const single = store.getQuery(api.notificationEvents.get, { notificationId });
  if (single) return single;
  for (const { value } of store.getAllQueries(api.notificationEvents.list)) {
    const row = value?.page.find(({ _id }) => _id === notificationId);
    if (row) return row;
  }
  return undefined;
}

function withChanged(page: NotificationRow[], changed: NotificationRow, args: ListArguments): NotificationRow[] {
  const stays = matchesList(changed, args);
  return page.flatMap((row) => (row._id !== changed._id ? [row] : stays ? [changed] : []));
}

function listIdentity({ archived, includePhone, kind, search, unreadOnly }: ListArguments): string {
  return JSON.stringify([Boolean(archived), includePhone ?? true, kind ?? null, search ?? "", Boolean(unreadOnly)]);
}

/** Whether the page's range includes the row's place. */
function isWithin(
  { lastEventAt }: NotificationRow,
  { paginationOpts }: ListArguments,
  { page, isDone }: Page,
): boolean {
  const [first, last] = [page[0], page.at(-1)];
  const beginsBefore = paginationOpts.cursor === null || !first || lastEventAt <= first.lastEventAt;
  return beginsBefore && (isDone || (last !== undefined && last.lastEventAt <= lastEventAt));
}

/** Like the function above, for all loaded notifications in one pass: there may be hundreds. */
export function optimisticallyMarkAllNotificationsRead(store: OptimisticLocalStore, includePhone = true): void {
  const counts = store.getAllQueries(api.notificationEvents.getUnreadCount);
  const lists = store.getAllQueries(api.notificationEvents.list);
  const now = Date.now();
  const marked = new Map<NotificationId, NotificationRow>();
  const mark = (row: NotificationRow): NotificationRow => {
    if (!countContribution(row, includePhone)) return row;
    marked.set(row._id, row);
    return { ...row, readAt: now, updatedAt: now };
  };
  for (const { args, value } of store.getAllQueries(api.notificationEvents.get))
    if (value) store.setQuery(api.notificationEvents.get, args, mark(value));
  for (const { args, value } of lists) {
    if (!value) continue;
    // A row marked as read can leave a list, but never joins one.
    const page = value.page.map(mark).filter((row) => matchesList(row, args));
    store.setQuery(api.notificationEvents.list, args, { ...value, page });
  }

  // Most notifications aren't loaded, so the counts can't be computed from the loaded rows.
  const withoutPhone = counts.find(({ args }) => args.includePhone === false)?.value;
  for (const { args, value } of counts) {
    if (value === undefined) continue;
    const isAll = includePhone || args.includePhone === false;
    const known = withoutPhone ?? marked.size;
    store.setQuery(api.notificationEvents.getUnreadCount, args, isAll ? 0 : Math.max(0, value - known));
  }
}
