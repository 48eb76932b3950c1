/*
 * Fills one officer's calendar with past meetings, one that starts soon, and upcoming ones. Each
 * short description becomes a calendar event and goes through `receiveEvent`, once for the owner
 * and once for each invited colleague. Afterwards the owner's row is looked up again to connect
 * the loan and any sync error. Days are counted from `now` on the machine's clock, and its time
 * zone is passed along with the event.
 */
import { LOCALE } from "@velto/utils/locale";
import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { type CalendarEvent, renewNextAppointment } from "../lib/calendar";
import { peopleOf } from "../lib/loan/loanPeople";
import { DAY } from "./facts";
import { loanWithKey } from "./loans";
import type { Demo, Member } from "./people";
import { receiveEvent } from "../lib/receiveEvent";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

interface DemoMeeting {
  /**
   * May be empty, as for one of the upcoming meetings.
   */
  title: string;
  /** Days from that of the demonstration. */
  day: number;
  /** On the clock of the machine. */
  hour?: number;
  /**
   * Half an hour if left out. Hours may be fractions: 9.5 is half past nine.
   */
  minutes?: number;
  /** Its length for an appointment of whole days. */
  days?: number;
  /** The loan whose borrowers take part. */
  loanKey?: string;
  colleagues?: readonly string[];
  /**
   * Laid over the finished event, so a cancelled meeting replaces the default of false.
   */
  fields?: Partial<Pick<CalendarEvent, "location" | "conference" | "is_cancelled">>;
  markdown?: string;
  /**
   * If set, the owner's row is marked as failed to sync, with this text.
   */
  syncError?: string;
}

const JOIN = { conference: { url: "https://meet.example.com/tallowbridge-room" } };

const UPCOMING: readonly DemoMeeting[] = [
  { title: "Pipeline Review", day: 1, hour: 9.5, minutes: 45, colleagues: ["caleb", "imani"], fields: JOIN },
  { title: "Time with Camila Ortuzar", day: 1, hour: 14, loanKey: "LAK-030" },
  {
    title: "Application Call",
    day: 2,
    hour: 11,
    minutes: 60,
    loanKey: "LAK-027",
    fields: { location: "https://meet.example.com/nakagawara" },
  },
  {
    title: "Lunch with Millrace Realty",
    day: 2,
    hour: 12,
    minutes: 60,
    fields: { location: "12 Harbor Street, Columbus" },
  },
  { title: "Rate Lock Deadline", day: 3, days: 1 },
  { title: "Time with Marcus Bellweather", day: 3, hour: 16, loanKey: "LAK-001", fields: { is_cancelled: true } },
  {
    title: "Closing Walkthrough",
    day: 4,
    hour: 10,
    loanKey: "LAK-035",
    syncError: "Your calendar didn't take the appointment.",
  },
  { title: "Mortgage Summit", day: 6, days: 3, fields: { location: "Convention Center, Cleveland" } },
  { title: "", day: 9, hour: 15, minutes: 30 },
  { title: "Underwriting Questions", day: 10, hour: 13.5, loanKey: "LAK-018", colleagues: ["hannah"], fields: JOIN },
];

const PAST: readonly Omit<DemoMeeting, "day">[] = [
  {
    title: "First Call",
    loanKey: "LAK-018",
    markdown:
      "## What we agreed\n\n- Anders sends the two latest **pay stubs** by Friday\n- Rate lock once the appraisal is in\n\n> He'd rather be called after four.",
  },
  { title: "Pipeline Review", minutes: 45, colleagues: ["caleb", "imani"], fields: JOIN },
  {
    title: "Document Check",
    loanKey: "LAK-022",
    markdown: "Still missing:\n\n- [x] W-2 of last year\n- [ ] Homeowner's insurance\n- [ ] Gift letter",
  },
  { title: "Coffee with the Title Office", fields: { location: "Fennel & Rye, Columbus" } },
  {
    title: "Terms Review",
    minutes: 45,
    loanKey: "LAK-030",
    fields: JOIN,
    markdown:
      "Camila and Mateo compared three offers.\n\n1. 30 years, no points\n2. 30 years with one point\n3. 20 years\n\nThey lean towards the **20 years**. See [the comparison](https://example.com/comparison).",
  },
  { title: "Time with José Almendariz", loanKey: "LAK-009" },
  {
    title: "Closing Debrief",
    loanKey: "LAK-003",
    colleagues: ["imani"],
    markdown: "Closed on time :) Next check-in in *six months*.",
  },
  { title: "Team Training", minutes: 90, colleagues: ["caleb", "imani", "hannah"] },
];

/**
 * Three rounds through the eight past meetings.
 */
const PAST_MEETINGS = 24;

/** The calendar of an officer's ordinary weeks. */
export async function addDemoMeetings(ctx: MutationCtx, demo: Demo): Promise<void> {
  const { members, now } = demo;
  const nora = members.get("nora");
  if (!nora) return;
  // Goes from the oldest to the latest.
  for (let index = PAST_MEETINGS; index > 0; index -= 1) {
    const meeting = PAST[index % PAST.length]!;
    // Notes are written about the latest ones.
    const markdown = index < PAST.length ? meeting.markdown : undefined;
    // Index 24 lies 34 days back at 9:00, index 1 two days back at 12:00. The start hours stay
    // between 9 and 16.
    const time = { day: -Math.ceil(index * 1.4), hour: 9 + ((index * 3) % 8) };
    await addMeeting(ctx, demo, nora, { ...meeting, markdown, ...time });
  }
  // The first quarter hour that is at least an hour away: at 10:07 it is 11:15.
  const soon = new Date(Math.ceil((now + HOUR) / (15 * MINUTE)) * 15 * MINUTE);
  // The time of day goes into the fraction of `day`: 11:15 is 11.25 / 24 = 0.46875. Late in the
  // evening the value passes 1, and the meeting falls on tomorrow.
  const today = { day: (soon.getTime() - dayFrom(now, 0).getTime()) / DAY, hour: 0 };
  await addMeeting(ctx, demo, nora, { title: "Time with Tomas Villacorta", loanKey: "LAK-005", ...today });
  for (const meeting of UPCOMING) await addMeeting(ctx, demo, nora, meeting);
}

/** Midnight some days before or after today. A meeting that falls on a weekend moves to the next working day. */
function dayFrom(now: number, days: number): Date {
  const day = new Date(now);
  day.setHours(0, 0, 0, 0);
  day.setDate(day.getDate() + days);
  // Weekends are left in the direction of counting, so a past meeting moves back to Friday and an
  // upcoming one on to Monday. Yesterday, today and tomorrow stay where they are; for today the
  // step is 0, and the loop would never end.
  const step = Math.sign(days);
  while (Math.abs(days) > 1 && day.getDay() % 6 === 0) day.setDate(day.getDate() + step);
  return day;
}

/**
 * Uses the local parts of the date, since an ISO string would give the day in UTC.
 */
const dateText = (day: Date) =>
  [day.getFullYear(), day.getMonth() + 1, day.getDate()].map((part) => String(part).padStart(2, "0")).join("-");

async function addMeeting(
  ctx: MutationCtx,
  { orgId, members, now }: Demo,
  owner: Member,
  { title, day, hour = 0, minutes = 30, days, loanKey, colleagues = [], fields, markdown, syncError }: DemoMeeting,
): Promise<void> {
  const user = await ctx.db.get(owner.userId);
  const loan = loanKey ? await loanWithKey(ctx, orgId, loanKey) : null;
  const people = loan ? await peopleOf(ctx, loan._id) : [];
  // Attendees need an address, so borrowers without one are left out; the non-null mark on `email`
  // below relies on this.
  const borrowers = people.filter(({ borrower, email }) => borrower && email);
  // Names that aren't among the members are dropped. The addresses keep the order of this list,
  // which is how they are matched by index below.
  const invited = colleagues.flatMap((name) => members.get(name) ?? []);
  const addresses = await Promise.all(invited.map(async ({ userId }) => (await ctx.db.get(userId))?.email ?? ""));
  const midnight = dayFrom(now, Math.trunc(day));
  // Adds the fraction of the day and the hour to midnight. Most meetings use only the hour, the
  // one that starts soon only the fraction.
  const start = midnight.getTime() + (day % 1) * DAY + hour * HOUR;
  // Reads the date at noon, so that an hour gained or lost to daylight saving can't shift it. The
  // end is the day after the last one: three days from the 6th end on the 9th.
  const date = (at: number) => ({ date: dateText(new Date(at + HOUR * 12)) });
  const time = (at: number) => ({ date_time: new Date(at).toISOString(), type: "datetime" as const });
  const event: CalendarEvent = {
    id: `demo-${Math.round(start)}-${title}`,
    calendar_id: user?.email ?? "",
    title,
    start: days ? date(start) : time(start),
    end: days ? date(start + days * DAY) : time(start + minutes * MINUTE),
    is_all_day: days !== undefined,
    is_cancelled: false,
    updated_at: new Date(now).toISOString(),
    organizer: { email: user?.email ?? "", display_name: owner.fullName },
    attendees: [
      ...borrowers.map(({ email, fullName }) => ({ email: email!, display_name: fullName })),
      ...invited.map(({ fullName }, index) => ({ email: addresses[index]!, display_name: fullName })),
    ],
    ...fields,
  };
  const { timeZone } = new Intl.DateTimeFormat(LOCALE).resolvedOptions();
  for (const member of [owner, ...invited]) await receiveEvent(ctx, member, { event, timeZone, markdown });
  // Found by member and event id, as the colleagues' rows carry the same event.
  const row = await ownRow(ctx, owner, event.id);
  if (!row) return;
  await ctx.db.patch(row._id, { loanId: loan?._id, ...(syncError && { syncState: "failed", syncError }) });
  // Comes after the patch, when the appointment is already connected to its loan.
  if (loan) await renewNextAppointment(ctx, loan._id);
}

const ownRow = (ctx: MutationCtx, { _id }: Member, eventId: string): Promise<Doc<"calendarEvents"> | null> =>
  ctx.db
    .query("calendarEvents")
    .withIndex("by_membershipId_eventId", (q) => q.eq("membershipId", _id).eq("event.id", eventId))
    .first();
