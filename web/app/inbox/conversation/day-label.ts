import { localFormat } from "@velto/utils/local-format";
import { differenceInCalendarDays, format, isSameYear } from "date-fns";

/** "Today", "Monday", "Mar 5" and "Mar 5, 2024", as seen from now. */
export function dayLabel(timestamp: number, now: number): string {
  const days = differenceInCalendarDays(now, timestamp);
  if (days === 0) return "Today";
  if (days === 1) return "Yesterday";
  if (days > 1 && days < 7) return format(timestamp, "EEEE");
  return format(timestamp, isSameYear(timestamp, now) ? "MMM d" : "MMM d, yyyy");
}

const clock = localFormat({ hour: "numeric", minute: "2-digit" });
export const timeLabel = (timestamp: number): string => clock.format(timestamp);
