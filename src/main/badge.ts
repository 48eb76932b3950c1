import type { Shell } from "./shell/port";
import { parseNotificationBadgeCount } from "./validation/badge-count";

/** Only the dock of macOS has a place for the number. Fails for anything that is no count. */
export function makeNotificationBadge(shell: Pick<Shell, "platform" | "badge">) {
  return (count: unknown): void => {
    const checked = parseNotificationBadgeCount(count);
    if (shell.platform === "darwin") shell.badge(checked === 0 ? "" : String(checked));
  };
}
