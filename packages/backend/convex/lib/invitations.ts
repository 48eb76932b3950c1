import { LOCALE } from "@velto/utils/locale";
import ical, { ICalCalendarMethod } from "ical-generator";
import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { sendMail } from "./messages/sendMail";

interface Appointment {
  row: Doc<"calendarEvents">;
  organizer: { name: string; email: string };
  timeZone: string;
}

/** The appointment as a file that calendars offer to accept. */
function calendarFile({ row: { _id, startsAt, endsAt, event }, organizer }: Appointment): string {
  const calendar = ical({ method: ICalCalendarMethod.REQUEST, prodId: "//Velto//Appointments//EN" });
  calendar.createEvent({
    id: _id,
    start: new Date(startsAt),
    end: new Date(endsAt),
    summary: event.title,
    organizer,
    attendees: (event.attendees ?? []).map(({ email, display_name: name }) => ({ email, name, rsvp: true })),
  });
  return calendar.toString();
}

/** When it is, on the clock of whoever invites. */
function timeText({ row: { startsAt, endsAt }, timeZone }: Appointment): string {
  return new Intl.DateTimeFormat(LOCALE, {
    timeZone,
    weekday: "long",
    month: "long",
    day: "numeric",
    hour: "numeric",
    minute: "2-digit",
    timeZoneName: "short",
  }).formatRange(startsAt, endsAt);
}

/** Writes to everybody who is invited, each by a letter of their own. */
export async function invite(ctx: MutationCtx, appointment: Appointment): Promise<void> {
  const { row, organizer } = appointment;
  const calendar = calendarFile(appointment);
  const { title, attendees = [] } = row.event;
  for (const [index, { email }] of attendees.entries()) {
    await sendMail(ctx, {
      messageId: `appointment-${row._id}-${index}`,
      to: email,
      replyTo: organizer.email,
      calendar,
      subject: `Invitation: ${title}`,
      text: [
        `${organizer.name} invites you to an appointment.`,
        `${title}\n${timeText(appointment)}`,
        "The attached file adds it to your calendar. If the time doesn't suit you, just answer this e-mail.",
      ].join("\n\n"),
    });
  }
}
