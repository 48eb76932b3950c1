import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { optimistic } from "@/lib/data/optimistic";
import { type ListArguments } from "@/lib/data/use-live-list";
import { usePaginatedQuery } from "@/lib/data/paginated-queries";
import { useFastQuery, useQuery } from "@/lib/data/queries";
import { NOTIFICATIONS_PAGE } from "../notifications-page-size";
import { optimisticallyMarkAllNotificationsRead, optimisticallyUpdateNotification } from "./notification-caches";

const { notificationEvents } = api;

export const useNotificationEvents = (args: ListArguments<typeof notificationEvents.list>) =>
  usePaginatedQuery(notificationEvents.list, args, { initialNumItems: NOTIFICATIONS_PAGE });

/** Undefined until it is there, or without an id; null when there is no such notification. */
export const useInboxNotification = (notificationId: string) =>
  useQuery(notificationEvents.get, notificationId ? { notificationId } : "skip");

export const useNotificationUnreadCount = (args: { includePhone?: boolean }) =>
  useFastQuery(notificationEvents.getUnreadCount, args);

export const useNotificationPlaybackUrl = (args: { notificationId: string; requestId: string }) =>
  useQuery(notificationEvents.getPlaybackUrl, args);

const showRead = optimistic<FunctionArgs<typeof notificationEvents.markRead>>((store, { notificationId, read }) =>
  optimisticallyUpdateNotification(store, notificationId, { readAt: read ? Date.now() : undefined }),
);
const showArchived = optimistic<FunctionArgs<typeof notificationEvents.setArchived>>(
  (store, { notificationId, archived }) =>
    optimisticallyUpdateNotification(store, notificationId, { archived: archived || undefined }),
);
const showAllRead = optimistic<FunctionArgs<typeof notificationEvents.markAllRead>>((store, { includePhone }) =>
  optimisticallyMarkAllNotificationsRead(store, includePhone),
);

/** Each shows at once in lists, records and badges; a refused one fails and comes back there by itself. */
export function useNotificationMutations() {
  return {
    markNotificationRead: useMutation(notificationEvents.markRead).withOptimisticUpdate(showRead),
    setNotificationArchived: useMutation(notificationEvents.setArchived).withOptimisticUpdate(showArchived),
    markAllNotificationsRead: useMutation(notificationEvents.markAllRead).withOptimisticUpdate(showAllRead),
  };
}
