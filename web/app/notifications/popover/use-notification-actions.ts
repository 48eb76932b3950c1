import type { NotificationRow } from "../data/notification-caches";
import { useNotificationMutations } from "../data/use-notifications";

/** What a member can do with one notification. A refused change is undone and reported. */
export function useNotificationActions(
  { _id: notificationId, readAt }: NotificationRow,
  onError: (message: string) => void,
) {
  const { markNotificationRead, setNotificationArchived } = useNotificationMutations();
  const isUnread = readAt === undefined;
  return {
    isUnread,
    markRead: (read: boolean) => {
      if (read !== isUnread) return;
      markNotificationRead({ notificationId, read }).catch(() => onError("Read state could not be saved. Try again."));
    },
    archive: () => {
      setNotificationArchived({ notificationId, archived: true }).catch(() =>
        onError("Notification could not be archived. Try again."),
      );
    },
  };
}
