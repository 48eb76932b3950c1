import { api } from "@velto/backend/convex/_generated/api";
import { useEffect } from "react";
import { useQuery } from "@/lib/data/queries";
import { desktop } from "@/lib/desktop";

/** Shows the member's unread notifications on the program's icon. */
export function NotificationBadge() {
  const count = useQuery(api.notificationEvents.getUnreadCount, {});
  useEffect(() => {
    if (count !== undefined) desktop.setNotificationBadge(count);
  }, [count]);
  useEffect(() => () => desktop.setNotificationBadge(0), []);
  return null;
}
