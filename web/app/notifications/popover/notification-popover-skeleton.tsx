import { Skeleton } from "@velto/ui/components/skeleton";
import { Button } from "@velto/ui/components/button";
import { Bell, CheckCheck, ListFilter } from "lucide-react";
import { NotificationPopoverHeader } from "./notification-popover-header";

export function NotificationPopoverSkeleton() {
  return (
    <>
      <NotificationPopoverHeader>
        <Button variant="ghost" size="icon-sm" disabled aria-label="Mark All as Read">
          <CheckCheck />
        </Button>
        <Button variant="ghost" size="icon-sm" disabled aria-label="Include read notifications">
          <ListFilter />
        </Button>
      </NotificationPopoverHeader>
      <span role="status" className="sr-only">
        Loading notifications…
      </span>
      <NotificationRowsSkeleton />
    </>
  );
}

export function NotificationRowsSkeleton() {
  return (
    <ul aria-busy="true" aria-label="Loading Notifications" className="p-1.5">
      {Array.from({ length: 6 }, (_, index) => (
        <li key={index} className="flex gap-3 p-2.5">
          <Bell aria-hidden className="mt-1 size-4 shrink-0 text-muted-foreground" />
          <div className="flex flex-col items-start gap-0.5">
            <Skeleton className="text-sm">Notification</Skeleton>
            <Skeleton className="text-xs">Notification details</Skeleton>
          </div>
        </li>
      ))}
    </ul>
  );
}
