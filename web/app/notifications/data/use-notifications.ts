import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { optimistic } from "@/lib/data/optimistic";
import { type ListArguments } from "@/lib/data/use-live-list";
import { usePaginatedQuery } from "@/lib/data/paginated-queries";
import { useFastQuery, useQuery } from "@/lib/data/queries";
import { useSingleFlight } from "@/lib/data/use-single-flight";
import { NOTIFICATIONS_PAGE } from "../notifications-page-size";
import { optimisticallyMarkAllNotificationsRead, optimisticallyUpdateNotification } from "./notification-caches";

const { notificationEvents } = api;

export const useNotificationEvents = (args: ListArguments<typeof notificationEvents.list>) =>
  usePaginatedQuery(notificationEvents.list, args, { initialNumItems: NOTIFICATIONS_PAGE });

/** Undefined while it loads or without an id; null if the notification doesn't exist. */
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

/**
 * Each change shows at once in lists, records and counts. If the backend refuses it, the promise rejects and the change
 * is undone.
 */
export function useNotificationMutations() {
  const markNotificationRead = useMutation(notificationEvents.markRead).withOptimisticUpdate(showRead);
  const setNotificationArchived = useMutation(notificationEvents.setArchived).withOptimisticUpdate(showArchived);
  const markAllNotificationsRead = useMutation(notificationEvents.markAllRead).withOptimisticUpdate(showAllRead);
  return {
    markNotificationRead,
    setNotificationArchived,
    markAllNotificationsRead,
    tryMarkNotificationRead: useSingleFlight(markNotificationRead),
    trySetNotificationArchived: useSingleFlight(setNotificationArchived),
    tryMarkAllNotificationsRead: useSingleFlight(markAllNotificationsRead),
  };
}
