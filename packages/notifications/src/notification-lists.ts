import { holdsTyped } from "@velto/utils/search-text";
import { isShown, type NotificationEventPayload, type NotificationKind } from "./notifications";
import { isPhoneNotification, notificationSearchText } from "./render-notification";

export interface ListedNotification {
  kind: NotificationKind;
  payload: NotificationEventPayload;
  count: number;
  subjectId?: string | undefined;
  inApp: boolean;
  archived?: true | undefined;
  readAt?: number | undefined;
}

export interface NotificationFilters {
  archived?: boolean | undefined;
  kind?: NotificationKind | undefined;
  unreadOnly?: boolean | undefined;
  /** Calls show in places of their own, so a list may leave them out. */
  includePhone?: boolean | undefined;
  search?: string | undefined;
}

export function matchesList(notification: ListedNotification, filters: NotificationFilters): boolean {
  const { kind, inApp, archived, readAt } = notification;
  return (
    inApp &&
    isShown(kind) &&
    Boolean(archived) === Boolean(filters.archived) &&
    (!filters.kind || filters.kind === kind) &&
    (!filters.unreadOnly || readAt === undefined) &&
    (filters.includePhone !== false || !isPhoneNotification(kind)) &&
    (!filters.search || holdsTyped([notificationSearchText(notification)], filters.search))
  );
}

/** 1 when the bell counts it, else 0. */
export function countContribution(notification: ListedNotification, includePhone = true): 0 | 1 {
  return matchesList(notification, { unreadOnly: true, includePhone }) ? 1 : 0;
}
