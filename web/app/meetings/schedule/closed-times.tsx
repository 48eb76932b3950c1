import { api } from "@velto/backend/convex/_generated/api";
import { hoursOf } from "@velto/definitions/business-hours";
import { useFastQuery } from "@/lib/data/queries";
import { closedTimes, spanStyle } from "./week";

/** Shades what lies outside of the company's business hours. It can be picked all the same. */
export function ClosedTimes({ day }: { day: Date }) {
  const company = useFastQuery(api.organizations.getMine, {});
  return closedTimes(day, hoursOf(company)).map((times) => (
    <div key={times.from} className="absolute inset-x-0 bg-accent dark:bg-black/40" style={spanStyle(times)} />
  ));
}
