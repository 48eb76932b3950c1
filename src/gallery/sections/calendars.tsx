import { addDays } from "date-fns";
import { useState } from "react";
import { Calendar } from "@/components/inputs/calendar";
import type { GallerySection } from "../section";

function Calendars() {
  const [today] = useState(() => new Date());
  const range = { from: addDays(today, -9), to: addDays(today, -3) };
  return (
    <div className="flex flex-wrap items-start gap-6 *:rounded-xl *:border *:p-3">
      <Calendar selected={today} disabled={{ after: today }} />
      <Calendar mode="range" selected={range} defaultMonth={range.from} />
      <Calendar mode="multiple" selected={[today, addDays(today, -2)]} captionLayout="dropdown" showWeekNumber />
    </div>
  );
}

export const section: GallerySection = { title: "Calendars", group: "Controls", Component: Calendars };
