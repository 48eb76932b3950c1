import { worksHere } from "@velto/definitions/rights";
import { LOCALE } from "@velto/utils/locale";
import { internal } from "../_generated/api";
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import type { Caller } from "./caller";
import { calendarPartner } from "../partners/calendar";
import { personAt } from "./calls/parties";
import { isResting, ownAddresses, workingAccount } from "./connections/accounts";
import { withoutTriggers } from "./batch";
import { stopOutreach } from "./engagement/stopRules";
import { wayOf, waysOn } from "./loan/loanPeople";
import { visibleContact } from "./loan/visiblePeople";
import { without } from "./rows";

export type CalendarEvent = Doc<"calendarEvents">["event"];
type EventTime = CalendarEvent["start"];

/** How far a time zone is ahead of UTC at a moment, in milliseconds. */
export function offsetAt(timeZone: string, at: number): number {
  const parts = new Intl.DateTimeFormat(LOCALE, {
    timeZone,
    hourCycle: "h23",
    year: "numeric",
    month: "numeric",
    day: "numeric",
    hour: "numeric",
    minute: "numeric",
    second: "numeric",
  }).formatToParts(at);
  const part = (name: Intl.DateTimeFormatPartTypes) => Number(parts.find(({ type }) => type === name)?.value);
  const [hour, minute, second] = [part("hour"), part("minute"), part("second")];
  return Date.UTC(part("year"), part("month") - 1, part("day"), hour, minute, second) - (at - (at % 1000));
}

/** The moment at which a calendar day begins in a time zone. */
export function midnightIn(timeZone: string, date: string): number {
  const midnight = Date.parse(`${date}T00:00:00Z`);
  // The clocks may change between the two.
  return midnight - offsetAt(timeZone, midnight - offsetAt(timeZone, midnight));
}

export const momentOf = (time: EventTime, timeZone: string): number =>
  "date" in time ? midnightIn(timeZone, time.date) : Date.parse(time.date_time);

/** Hardly anything in a calendar lasts longer: a leave, or a visit. */
export const USUAL_LENGTH = 31 * 86_400_000;

export const timesOf = ({ startsAt, endsAt }: { startsAt: number; endsAt: number }) => ({
  startsAt,
  endsAt,
  isLong: endsAt - startsAt > USUAL_LENGTH ? (true as const) : undefined,
});

/** Borrowers among the people of a member's event, as far as the member may see them. */
export async function contactsAmong(
  ctx: QueryCtx,
  { _id: membershipId, orgId }: Pick<Doc<"organizationMemberships">, "_id" | "orgId">,
  people: readonly { email: string }[],
): Promise<Id<"contacts">[]> {
  const found = await Promise.all(
    [...new Set(people.map(({ email }) => wayOf(email)))].map((email) =>
      personAt(ctx, orgId, email, { membershipId, isTyped: true }),
    ),
  );
  return found.flatMap((person) => (person ? [person.contactId] : []));
}

/** A meeting as screens receive it. */
export async function meetingRecord(ctx: QueryCtx & { caller: Caller }, row: Doc<"calendarEvents">) {
  const contacts = await Promise.all(row.contactIds.map((id) => visibleContact(ctx, id)));
  const { event, creationRequestId } = row;
  // The calendar that took an appointment of ours may be disconnected since: nothing that is changed there is told here.
  const isLeft = creationRequestId !== undefined && !(await calendarHaving(ctx, row));
  return {
    /** Whether it is canceled here, and in no connected calendar. */
    isHereAlone: !event.is_cancelled && (event.calendar_id === "local" || isLeft),
    ...without(
      row,
      "startsAt",
      "endsAt",
      "membershipId",
      "invited",
      "connectionId",
      "timeZone",
      "syncState",
      "formerAddress",
    ),
    contacts: contacts.flatMap((contact) =>
      contact
        ? [
            {
              email: contact.email ?? "",
              fullName: contact.fullName,
              firstName: contact.firstName,
              lastName: contact.lastName,
            },
          ]
        : [],
    ),
  };
}

/** Whether the member, who is invited at one of their addresses, still means to come. */
export function isAccepted({ is_cancelled, attendees = [] }: CalendarEvent, addresses: ReadonlySet<string>): boolean {
  const own = attendees.find(({ email }) => addresses.has(email.toLowerCase()));
  return !is_cancelled && own?.status !== "declined";
}

/** Lists show with a loan when its borrower is met next, which may end sequences. Passing time is no change of the loan. */
export async function renewNextAppointment(
  ctx: MutationCtx,
  loanId: Id<"newLoans">,
  { endsOutreach = true } = {},
): Promise<void> {
  let nextAppointmentAt: number | undefined;
  for await (const { membershipId, event, startsAt } of comingFor(ctx, loanId)) {
    const member = await ctx.db.get(membershipId);
    if (!member || !isAccepted(event, await ownAddresses(ctx, member.userId))) continue;
    nextAppointmentAt = startsAt;
    break;
  }
  const loan = (await ctx.db.get(loanId))!;
  if (loan.nextAppointmentAt !== nextAppointmentAt) await withoutTriggers(ctx).db.patch(loanId, { nextAppointmentAt });
  if (endsOutreach) await stopOutreach(ctx, { ...loan, nextAppointmentAt }, loan);
}

const comingUnder = (ctx: QueryCtx, loanId: Id<"newLoans">) =>
  ctx.db
    .query("calendarEvents")
    .withIndex("by_loanId_startsAt", (q) => q.eq("loanId", loanId).gte("startsAt", Date.now()));

async function* comingFor(ctx: QueryCtx, loanId: Id<"newLoans">): AsyncGenerator<Doc<"calendarEvents">> {
  for await (const row of comingUnder(ctx, loanId)) if (await isOfLoan(ctx, row)) yield row;
}

/** Some calendars name no organizer. */
const isWith = ({ organizer, attendees = [] }: CalendarEvent, ways: readonly string[]): boolean =>
  [organizer, ...attendees].some(({ email }) => email !== "" && ways.includes(wayOf(email)));

/** Whether an appointment was made from its loan, or one of its people still stands there. */
export async function isOfLoan(
  ctx: QueryCtx,
  { loanId, creationRequestId, formerAddress = "", event }: Doc<"calendarEvents">,
) {
  if (!loanId || creationRequestId) return loanId !== undefined;
  return isWith(event, [...(await waysOn(ctx, loanId)), formerAddress]);
}

/** The borrower has another address now: coming appointments under the former one stay the loan's. */
export async function keepAppointments(ctx: MutationCtx, loanId: Id<"newLoans">, way: string): Promise<void> {
  for (const { _id, event } of await comingUnder(ctx, loanId).take(COMING))
    if (isWith(event, [way])) await ctx.db.patch(_id, { formerAddress: way });
}

/** More meetings than anybody has before them. */
export const COMING = 500;

/** Those with borrowers of loans, which a member still has before them. */
export async function appointmentsOf(
  ctx: QueryCtx,
  membershipId: Id<"organizationMemberships">,
): Promise<(Doc<"calendarEvents"> & { loanId: Id<"newLoans"> })[]> {
  const coming = await ctx.db
    .query("calendarEvents")
    .withIndex("by_membershipId_startsAt", (q) => q.eq("membershipId", membershipId).gte("startsAt", Date.now()))
    .take(COMING);
  const found = [];
  for (const row of coming)
    if (row.loanId && !row.event.is_cancelled && (await isOfLoan(ctx, row))) found.push({ ...row, loanId: row.loanId });
  return found;
}

/** A member who has left was to meet a loan's borrower: the loan's present officer takes over the appointment. */
export async function takeOverAppointments(ctx: MutationCtx, loanId: Id<"newLoans">): Promise<void> {
  const officerId = (await ctx.db.get(loanId))?.assignedLoanOfficerId;
  const officer = officerId && (await ctx.db.get(officerId));
  if (!officer || !worksHere(officer)) return;
  for await (const { _id, membershipId, event, isEarlier } of comingFor(ctx, loanId)) {
    const holder = await ctx.db.get(membershipId);
    if (!holder || worksHere(holder) || event.is_cancelled) continue;
    const syncError = `This was ${holder.fullName}'s appointment. Add it to your own calendar.`;
    // Of an appointment that the former officer kept private, the next one learns whom to meet, and when.
    const kept = (event.is_private || isEarlier) && {
      event: { ...event, title: "", location: undefined },
      markdown: undefined,
      notes: undefined,
    };
    await ctx.db.patch(_id, { membershipId: officer._id, syncState: "failed", syncError, ...kept });
  }
}

/** A member's meeting, by the id that it has in their calendar. */
export const eventOf = (ctx: QueryCtx, membershipId: Id<"organizationMemberships">, eventId: string) =>
  ctx.db
    .query("calendarEvents")
    .withIndex("by_membershipId_eventId", (q) => q.eq("membershipId", membershipId).eq("event.id", eventId))
    .first();

/** The working account whose calendar has a meeting: it is canceled there. */
export async function calendarHaving(ctx: QueryCtx, { connectionId, membershipId }: Doc<"calendarEvents">) {
  const account = connectionId ? await ctx.db.get(connectionId) : await workingAccount(ctx, membershipId);
  return account && !isResting(account) ? account : null;
}

/** The page that booked the appointment looks for the outcome for a minute and a half. */
const LONGEST_SYNC = 80_000;

/** Without a calendar there is nothing to wait for: the appointment holds all the same, and says what is missing. */
function delay(): number {
  try {
    return calendarPartner().delay;
  } catch {
    return 0;
  }
}

/** Puts an appointment into its owner's connected calendar. */
export async function startSync(ctx: MutationCtx, id: Id<"calendarEvents">, timeZone: string): Promise<void> {
  await ctx.db.patch(id, { syncState: "pending" });
  await ctx.scheduler.runAfter(delay(), internal.calendarSync.add, { id, timeZone });
  await ctx.scheduler.runAfter(LONGEST_SYNC, internal.calendarSync.giveUp, { id });
}
