import { LOCALE } from "@velto/utils/locale";
import ical, { ICalCalendarMethod, ICalEventStatus } from "ical-generator";
import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { offsetAt } from "./calendar";
import { mailAddressOf } from "./connections/accounts";
import { clocksOf } from "./engagement/mayContact";
import { peopleOf, wayOf } from "./loan/loanPeople";
import { isMailAddress, sendMail } from "./messages/sendMail";

type Row = Doc<"calendarEvents">;
type Guest = NonNullable<Row["invited"]>[number];

interface Appointment {
  row: Row;
  organizer: { name: string; email: string };
  timeZone: string;
  /** What has become of an appointment to which they were invited before; `row` has it as it is now. */
  change?: { kind: "moved"; before: Row } | { kind: "elsewhere" } | { kind: "canceled" };
}

/** "Time with Ada" is what the officer calls it. Ada meets the officer. */
function titleFor({ name, email }: Guest, { row: { event }, organizer }: Appointment): string {
  return [name, email].some((guest) => guest && event.title === `Time with ${guest}`)
    ? `Time with ${organizer.name}`
    : event.title;
}

/** Calendars only follow a file that is newer than the one they have accepted. */
const versionOf = ({ _creationTime }: Row) => Math.max(0, Math.ceil((Date.now() - _creationTime) / 100));

/** Calendars may list a Gmail guest in another spelling of the same address. */
export const mailboxOf = (address: string): string =>
  wayOf(address).replace(
    /^([^@+]+)(?:\+[^@]*)?@(?:gmail|googlemail)\.com$/,
    (_, name: string) => `${name.replaceAll(".", "")}@gmail.com`,
  );

/** Names stand between quotes: one within would end them, and another address could follow. */
const inQuotes = (name = "") => name.replaceAll('"', "'");

/** The appointment as a file that calendars offer to accept, or that changes what they have accepted. */
function calendarFile(appointment: Appointment, summary: string): string {
  const { row, organizer, change } = appointment;
  const { _id, startsAt, endsAt, invited = [] } = row;
  const isCanceled = change?.kind === "canceled";
  const method = isCanceled ? ICalCalendarMethod.CANCEL : ICalCalendarMethod.REQUEST;
  const calendar = ical({ method, prodId: "//Velto//Appointments//EN" });
  calendar.createEvent({
    id: _id,
    sequence: versionOf(row),
    start: new Date(startsAt),
    end: new Date(endsAt),
    summary,
    location: row.event.location,
    organizer: { ...organizer, name: inQuotes(organizer.name) },
    attendees: invited.map(({ email, name }) => ({ email, name: inQuotes(name), rsvp: true })),
    ...(isCanceled && { status: ICalEventStatus.CANCELLED }),
  });
  return calendar.toString();
}

function timeText({ startsAt, endsAt }: Row, timeZone: string): string {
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

/**
 * When it is: by the inviting member's clock, and by that of the place where the borrower lives or buys, if it differs.
 * Many states have two time zones, and people know which is theirs.
 */
async function timeTexts(ctx: MutationCtx, { row, timeZone }: Appointment, email: string): Promise<string> {
  const time = timeText(row, timeZone);
  const loan = row.loanId && (await ctx.db.get(row.loanId));
  const person = loan && (await peopleOf(ctx, loan._id)).find((each) => wayOf(each.email ?? "") === wayOf(email));
  const homes = person ? await clocksOf(ctx, loan, person) : [];
  const isHere = (home: string) => offsetAt(home, row.startsAt) === offsetAt(timeZone, row.startsAt);
  if (homes.length === 0 || homes.some(isHere)) return time;
  const times = new Set(homes.map((home) => timeText(row, home)));
  return `${time}\nThat is ${[...times].join(", or ")}.`;
}

function wordsFor({ organizer: { name }, timeZone, change }: Appointment) {
  if (!change)
    return {
      subject: "Invitation",
      news: `${name} invites you to an appointment.`,
      advice: "The attached file adds it to your calendar. If the time doesn't suit you, just answer this email.",
    };
  if (change.kind === "canceled")
    return {
      subject: "Canceled",
      news: `${name} has canceled this appointment.`,
      advice: "The attached file removes it from your calendar.",
    };
  if (change.kind === "elsewhere")
    return {
      subject: "New place",
      news: `${name} has changed where you meet.`,
      advice: "The attached file changes it in your calendar. If it doesn't suit you, just answer this email.",
    };
  return {
    subject: "New time",
    news: `${name} has moved your appointment. It was to be on ${timeText(change.before, timeZone)}.`,
    advice: "The attached file moves it in your calendar. If the time doesn't suit you, just answer this email.",
  };
}

/**
 * While mail can't leave, each letter about an appointment replaces the one before: the last that arrives must not name
 * an old time.
 */
async function dropWaiting(ctx: MutationCtx, { _id, invited = [] }: Row): Promise<void> {
  const waiting = await ctx.db
    .query("outgoingMail")
    .withIndex("by_messageId", (q) => q.gte("messageId", `appointment-${_id}-`).lt("messageId", `appointment-${_id}.`))
    .collect();
  for (const letter of waiting) if (invited.some(({ email }) => email === letter.to)) await ctx.db.delete(letter._id);
}

/** Writes to everybody who is invited, each by a letter of their own. */
export async function invite(ctx: MutationCtx, appointment: Appointment): Promise<void> {
  const { row, organizer, change } = appointment;
  await dropWaiting(ctx, row);
  const { subject, news, advice } = wordsFor(appointment);
  for (const [index, guest] of (row.invited ?? []).entries()) {
    const title = titleFor(guest, appointment);
    const times = await timeTexts(ctx, appointment, guest.email);
    await sendMail(ctx, {
      // Reports that had to wait come in one burst, and each of them is news.
      messageId: `appointment-${row._id}-${change?.kind ?? "new"}-${index}-${Date.now()}`,
      to: guest.email,
      senderName: organizer.name,
      replyTo: organizer.email,
      calendar: calendarFile(appointment, title),
      subject: `${subject}: ${title}`,
      text: [news, [title, times, row.event.location].filter(Boolean).join("\n"), advice].join("\n\n"),
    });
  }
}

/**
 * The member has moved or canceled an appointment in their own calendar. That one can't change what our invitation has put
 * into other calendars: without a word the borrower would come at the old time.
 */
export async function tellChange(ctx: MutationCtx, before: Row, timeZone: string): Promise<void> {
  const now = await ctx.db.get(before._id);
  const member = await ctx.db.get(before.membershipId);
  const email = member && (await mailAddressOf(ctx, member));
  if (!now?.invited || !member || !email || !isMailAddress(email)) return;
  const organizer = { name: member.fullName, email };
  const { attendees: listed = [], is_cancelled: isCanceled, location } = now.event;
  const isListed = (guest: Guest) =>
    listed.length === 0 || listed.some(({ email: address }) => mailboxOf(address) === mailboxOf(guest.email));
  const row = { ...now, invited: isCanceled ? now.invited : now.invited.filter(isListed) };
  const left = now.invited.filter((guest) => !row.invited.includes(guest));
  if (left.length > 0) {
    // The member has taken these guests off the list. Our invitation still shows the appointment in their own
    // calendars.
    await ctx.db.patch(now._id, { invited: row.invited });
    if (!before.event.is_cancelled && before.startsAt >= Date.now())
      await invite(ctx, { row: { ...before, invited: left }, organizer, timeZone, change: { kind: "canceled" } });
  }
  const isMoved = row.startsAt !== before.startsAt || row.endsAt !== before.endsAt;
  const isElsewhere = location && before.event.location && location.trim() !== before.event.location.trim();
  const isNews = isCanceled ? !before.event.is_cancelled : isMoved || isElsewhere || before.event.is_cancelled;
  // What is over is only put in order.
  if (!isNews || (isCanceled ? before : row).startsAt < Date.now()) return;
  const appointment = { row, organizer, timeZone };
  if (isCanceled) return invite(ctx, { ...appointment, change: { kind: "canceled" } });
  // A guest who was told that it is canceled is invited anew.
  if (before.event.is_cancelled) return invite(ctx, appointment);
  return invite(ctx, { ...appointment, change: isMoved ? { kind: "moved", before } : { kind: "elsewhere" } });
}
