import type { ReactNode } from "react";

/** Title and buttons, shown while the list still loads. */
export function NotificationPopoverHeader({ children }: { children: ReactNode }) {
  return (
    <div className="flex h-12 shrink-0 items-center gap-1 border-b pr-2 pl-4">
      <h2 className="flex-1 text-sm font-semibold">Notifications</h2>
      {children}
    </div>
  );
}
