import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import type { FunctionArgs } from "convex/server";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { QueryStore } from "@/testing/query-store";
import {
  type NotificationRow,
  optimisticallyMarkAllNotificationsRead,
  optimisticallyUpdateNotification,
} from "./notification-caches";

type ListArguments = FunctionArgs<typeof api.notificationEvents.list>;
const { list, getUnreadCount, markRead, setArchived, markAllRead } = api.notificationEvents;

beforeEach(() => vi.useFakeTimers({ now: Date.parse("2026-03-10T15:00:00Z") }));
afterEach(() => vi.useRealTimers());

/** A member with twelve notifications, every third a missed call, and a window that has read lists of all sorts. */
async function openWindow() {
  const backend = startBackend();
  const company = await addOrganization(backend, "one", { Nora: "admin" });
  const loan = await company.addLoan();
  const nora = company.as("Nora");
  await backend.run(async (ctx) => {
    const orgId = company.orgId;
    const appId = await ctx.db.insert("applications", { orgId, loanId: loan._id });
    const call = { orgId, membershipId: company.members.Nora!, recordings: [] };
    const callId = await ctx.db.insert("phoneCalls", { ...call, direction: "inbound", from: "+1", to: "+2" });
    for (let number = 0; number < 12; number++) {
      const payload =
        number % 3 === 0
          ? ({ kind: "missedCall", callId, from: `+1 ${number}` } as const)
          : ({ kind: "activationFailure", appId, error: `Failure ${number}` } as const);
      await ctx.db.insert("notificationEvents", {
        orgId,
        membershipId: company.members.Nora!,
        kind: payload.kind,
        payload,
        count: 1,
        inApp: true,
        lastEventAt: number,
        updatedAt: number,
      });
    }
  });
  const all = (await nora.query(list, { paginationOpts: { cursor: null, numItems: 100 } })).page;
  for (const [index, { _id }] of all.entries())
    if (index % 4 === 1) await nora.mutation(markRead, { notificationId: _id, read: true });

  const paginationOpts = { cursor: null, numItems: 100 };
  const lists: ListArguments[] = [
    { paginationOpts },
    { unreadOnly: true, paginationOpts },
    { unreadOnly: true, includePhone: false, paginationOpts },
    { archived: true, paginationOpts },
    { search: "failure 1", paginationOpts },
  ];
  const counts = [{}, { includePhone: false }];
  const read = async () => ({
    lists: await Promise.all(lists.map((args) => nora.query(list, args))),
    counts: await Promise.all(counts.map((args) => nora.query(getUnreadCount, args))),
  });
  const store = new QueryStore();
  const before = await read();
  lists.forEach((args, index) => store.add(list, args, before.lists[index]));
  counts.forEach((args, index) => store.add(getUnreadCount, args, before.counts[index]));
  const plain = ({ _id, readAt, archived }: NotificationRow) => [_id, readAt !== undefined, Boolean(archived)];
  return {
    nora,
    rows: before.lists[0]!.page,
    shown: () => ({
      lists: lists.map((args) => store.getQuery(list, args)!.page.map(plain)),
      counts: counts.map((args) => store.getQuery(getUnreadCount, args)),
    }),
    stored: async () => {
      const after = await read();
      return { ...after, lists: after.lists.map(({ page }) => page.map(plain)) };
    },
    store,
  };
}

test("a changed notification shows everywhere as the backend will tell it", async () => {
  const { nora, rows, store, shown, stored } = await openWindow();
  for (const [index, { _id: notificationId }] of rows.entries()) {
    const isRead = index % 4 === 1;
    optimisticallyUpdateNotification(store, notificationId, { readAt: isRead ? undefined : Date.now() });
    await nora.mutation(markRead, { notificationId, read: !isRead });
    expect(shown()).toEqual(await stored());
    if (index % 3 > 0) continue;
    optimisticallyUpdateNotification(store, notificationId, { archived: true });
    await nora.mutation(setArchived, { notificationId, archived: true });
    expect(shown()).toEqual(await stored());
  }
});

test.each([true, false])("all are read at once, with calls: %s", async (includePhone) => {
  const { nora, store, shown, stored } = await openWindow();
  optimisticallyMarkAllNotificationsRead(store, includePhone);
  await nora.mutation(markAllRead, { includePhone });
  expect(shown()).toEqual(await stored());
});

test("a row joins a list of several pages once, on the page that reaches over its time", () => {
  const row = (lastEventAt: number, readAt?: number) =>
    ({
      _id: `n${lastEventAt}`,
      _creationTime: 0,
      inApp: true,
      kind: "missedCall",
      count: 1,
      lastEventAt,
      payload: { kind: "missedCall", from: "+1", callId: "c" },
      ...(readAt && { readAt }),
    }) as unknown as NotificationRow;
  const page = (cursor: string | null): ListArguments => ({
    unreadOnly: true,
    paginationOpts: { cursor, numItems: 2 },
  });
  const everything = { paginationOpts: { cursor: null, numItems: 9 } };
  const joins = (time: number) => {
    const store = new QueryStore()
      .add(list, everything, { page: [row(time, 1)], isDone: false })
      .add(list, page(null), { page: [row(90), row(80)], isDone: false })
      .add(list, page("a"), { page: [row(60), row(50)], isDone: false })
      .add(list, page("b"), { page: [], isDone: true });
    optimisticallyUpdateNotification(store, row(time)._id, { readAt: undefined });
    return [null, "a", "b"].map((cursor) => store.getQuery(list, page(cursor))!.page.map((one) => one.lastEventAt));
  };
  expect(joins(85)).toEqual([[90, 85, 80], [60, 50], []]);
  expect(joins(55)).toEqual([[90, 80], [60, 55, 50], []]);
  expect(joins(40)).toEqual([[90, 80], [60, 50], [40]]);
});
