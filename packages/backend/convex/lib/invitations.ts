import { LOCALE } from "@velto/utils/locale";
import ical, { ICalCalendarMethod } from "ical-generator";
import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { offsetAt } from "./calendar";
import { timeZonesAt } from "./engagement/mayContact";
import { peopleOf } from "./loan/loanPeople";
import { sendMail } from "./messages/sendMail";

interface Appointment {
  row: Doc<"calendarEvents">;
  organizer: { name: string; email: string };
  timeZone: string;
  loan?: Doc<"newLoans"> | undefined;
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

function timeText({ startsAt, endsAt }: Doc<"calendarEvents">, timeZone: string): string {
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

/** When it is: on the clock of whoever invites, and where the borrower lives or buys, if it shows another time there. */
async function timeTexts(ctx: MutationCtx, { row, timeZone, loan }: Appointment, email: string): Promise<string> {
  const time = timeText(row, timeZone);
  const person = loan && (await peopleOf(ctx, loan._id)).find((each) => isSameMail(each.email, email));
  const [home, ...others] = person ? await timeZonesAt(ctx, loan, person) : [];
  if (!home || others.length > 0 || offsetAt(home, row.startsAt) === offsetAt(timeZone, row.startsAt)) return time;
  return `${time}\nThat is ${timeText(row, home)}.`;
}

const isSameMail = (one = "", other: string) => one.trim().toLowerCase() === other.trim().toLowerCase();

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
        `${title}\n${await timeTexts(ctx, appointment, email)}`,
        "The attached file adds it to your calendar. If the time doesn't suit you, just answer this e-mail.",
      ].join("\n\n"),
    });
  }
}
