import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";
import { format, isSameDay, parse, subDays } from "date-fns";

export type Meeting = FunctionReturnType<typeof api.calendarEvents.listMine>["page"][number];
type CalendarEvent = Meeting["event"];
type EventTime = CalendarEvent["start"];

/** All-day meetings begin at midnight in the member's time zone. */
export const resolveStartTime = (time: EventTime): Date =>
  "date" in time ? parse(time.date, "yyyy-MM-dd", new Date()) : new Date(time.date_time);

export const meetingTitle = ({ title }: CalendarEvent): string => title.trim() || "Untitled Meeting";

export function meetingTime({ start, end, is_all_day }: CalendarEvent): string {
  if (is_all_day || "date" in start) return "All Day";
  const [from, to] = [resolveStartTime(start), resolveStartTime(end)];
  return `${format(from, "h:mm a")} – ${format(to, isSameDay(from, to) ? "h:mm a" : "MMM d, h:mm a")}`;
}

const DAY = "EEEE, MMMM d";

export function meetingDate({ start, end, is_all_day }: CalendarEvent): string {
  const first = resolveStartTime(start);
  // An all-day meeting ends on the day after its last one.
  const last = "date" in end ? subDays(resolveStartTime(end), 1) : resolveStartTime(end);
  const isLong = (is_all_day || "date" in start) && !isSameDay(first, last) && last > first;
  return isLong ? `${format(first, DAY)} – ${format(last, DAY)}` : format(first, DAY);
}

export interface Attendee {
  email: string;
  name: string;
}

/** The people of a meeting, the organiser first. Contacts have the names by which this company knows them. */
export function meetingAttendees({ event, contacts }: Pick<Meeting, "event" | "contacts">): Attendee[] {
  const known = new Map(contacts.map((contact) => [contact.email.toLowerCase(), contact]));
  const people = new Map<string, Attendee>();
  for (const { email, display_name, is_resource } of [event.organizer, ...(event.attendees ?? [])]) {
    const key = email.trim().toLowerCase();
    if (is_resource || !key || people.has(key)) continue;
    const contact = known.get(key);
    const ownName = contact?.fullName || [contact?.firstName, contact?.lastName].filter(Boolean).join(" ");
    people.set(key, { email, name: ownName || display_name || email });
  }
  return [...people.values()];
}

/** The web address for joining a meeting. Calendar entries may hold text by strangers: only http and https count. */
export function meetingJoinUrl({
  conference,
  location,
}: Pick<CalendarEvent, "conference" | "location">): string | undefined {
  for (const text of [conference?.url, location]) {
    const url = text ? URL.parse(text) : null;
    if (url?.protocol === "https:" || url?.protocol === "http:") return url.href;
  }
  return undefined;
}
