import { cn } from "@velto/ui/lib/parts/cn";
import { placeInDay, type ScheduleEvent, spanStyle } from "./week";

interface EventBlockProps extends Omit<ScheduleEvent, "id"> {
  /** Midnight of the column's day. */
  day: Date;
  /** The draft lets presses through to the time slot beneath. */
  draft?: boolean;
}

export const eventLook = (accepted: boolean): string =>
  accepted
    ? "bg-app-blue-muted text-app-blue-foreground"
    : "border border-dashed border-border-strong bg-popover text-muted-foreground";

/** One event within one day's column. */
export function EventBlock({ accepted, day, start, end, label, draft = false, syncError }: EventBlockProps) {
  const place = placeInDay(day, { start, end });
  if (!place) return null;
  return (
    <div
      title={syncError ? `${label} — ${syncError}` : label}
      className={cn(
        "absolute inset-s-0 inset-e-1.5 overflow-hidden rounded-md px-1.5 text-xs/4",
        draft ? "border border-app-blue bg-popover/80 text-app-blue-foreground" : eventLook(accepted),
        draft ? "pointer-events-none" : "pointer-events-auto",
      )}
      style={spanStyle(place)}
    >
      <span className="block truncate py-0.5">{label}</span>
    </div>
  );
}
