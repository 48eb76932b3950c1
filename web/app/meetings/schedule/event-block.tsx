import { cn } from "@velto/ui/lib/cn";
import { MINUTES_PER_DAY, placeInDay, type ScheduleEvent } from "./week";

interface EventBlockProps extends Omit<ScheduleEvent, "id"> {
  /** Midnight of the column. */
  day: Date;
  /** Presses go through it to the time beneath. */
  draft?: boolean;
  /** Its place among those at the same time. */
  lane?: number;
  lanes?: number;
}

export const eventLook = (accepted: boolean): string =>
  accepted
    ? "bg-app-blue-muted text-app-blue-foreground"
    : "border border-dashed border-border-strong bg-popover text-muted-foreground";

/** One event in one day. */
export function EventBlock({
  accepted,
  day,
  label,
  draft = false,
  syncError,
  lane = 0,
  lanes = 1,
  ...times
}: EventBlockProps) {
  const place = placeInDay(day, times);
  if (!place) return null;
  return (
    <div
      title={syncError ? `${label} — ${syncError}` : label}
      className={cn(
        "absolute overflow-hidden rounded-md px-1.5 text-xs/4",
        draft ? "border border-app-blue bg-popover/80 text-app-blue-foreground" : eventLook(accepted),
        draft ? "pointer-events-none" : "pointer-events-auto",
      )}
      style={{
        top: `${(place.from / MINUTES_PER_DAY) * 100}%`,
        left: `calc((100% - 0.375rem) * ${lane / lanes})`,
        width: `calc((100% - 0.375rem) / ${lanes}${lane < lanes - 1 ? " - 1px" : ""})`,
        height: `${((place.to - place.from) / MINUTES_PER_DAY) * 100}%`,
      }}
    >
      <span className="block truncate py-0.5">{label}</span>
    </div>
  );
}
