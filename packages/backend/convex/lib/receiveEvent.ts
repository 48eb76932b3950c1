import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { type CalendarEvent, contactsAmong, eventOf, momentOf, renewNextAppointment, timesOf } from "./calendar";
import { isInWork } from "./calls/parties";
import { stopOutreachForAppointment } from "./engagement/stopRules";
import { tellChange } from "./invitations";
import { recordActivity } from "./loan/activity";
import { personOf } from "./loan/loanPeople";

type Row = Doc<"calendarEvents">;

interface ArrivedEvent {
  event: CalendarEvent;
  /** Of the calendar: says when its all-day events begin. */
  timeZone: string;
  markdown?: string;
}

/** A member's calendar has a new event, or one has changed. */
export async function receiveEvent(
  ctx: MutationCtx,
  member: Doc<"organizationMemberships">,
  { event, timeZone, markdown }: ArrivedEvent,
): Promise<void> {
  const { _id: membershipId, orgId } = member;
  const known = await eventOf(ctx, membershipId, event.id);
  // Reports that had to be repeated come after later ones.
  if (known && Date.parse(known.event.updated_at) > Date.parse(event.updated_at)) return;
  const changes = {
    event,
    ...timesOf({ startsAt: momentOf(event.start, timeZone), endsAt: momentOf(event.end, timeZone) }),
    contactIds: await contactsAmong(ctx, member, peopleOf(event)),
    lastSyncedAt: Date.now(),
    markdown: markdown ?? known?.markdown,
  };
  const id = known?._id ?? (await ctx.db.insert("calendarEvents", { orgId, membershipId, ...changes }));
  if (known) await ctx.db.patch(known._id, changes);
  if (known?.loanId) await renewNextAppointment(ctx, known.loanId);
  else await joinLoan(ctx, (await ctx.db.get(id))!);
  if (!known) return;
  await tellChange(ctx, known, timeZone);
  await noteCanceled(ctx, known, event);
}

const peopleOf = ({ organizer, attendees = [] }: CalendarEvent) => [organizer, ...attendees];

/** More meetings than anybody has before them. */
const COMING = 500;

/** Many a meeting is agreed upon before its loan is entered, or while they meet. */
export async function takeInMeetings(
  ctx: MutationCtx,
  member: Doc<"organizationMemberships">,
  email: string,
): Promise<void> {
  const address = email.trim().toLowerCase();
  if (!address) return;
  const meetings = await ctx.db
    .query("calendarEvents")
    .withIndex("by_membershipId_startsAt", (q) =>
      q.eq("membershipId", member._id).gt("startsAt", Date.now() - 86_400_000),
    )
    .take(COMING);
  for (const row of meetings) {
    const people = peopleOf(row.event);
    if (row.loanId || !people.some((one) => one.email.trim().toLowerCase() === address)) continue;
    const contactIds = await contactsAmong(ctx, member, people);
    await ctx.db.patch(row._id, { contactIds });
    await joinLoan(ctx, { ...row, contactIds });
  }
}

/** The loan's log said that it was scheduled: colleagues rely on that. */
async function noteCanceled(ctx: MutationCtx, { loanId, membershipId, event: before }: Row, event: CalendarEvent) {
  const loan = event.is_cancelled && !before.is_cancelled && loanId && (await ctx.db.get(loanId));
  if (!loan) return;
  await recordActivity(ctx, {
    loan,
    actor: { kind: "member", membershipId },
    actionText: `canceled "${event.title}"`,
    event: { kind: "appointmentCanceled" },
  });
}

/** A meeting with a borrower is one of their loan, whichever calendar it was entered in. */
async function joinLoan(ctx: MutationCtx, { _id, membershipId, contactIds, event, startsAt }: Row): Promise<void> {
  if (event.is_cancelled) return;
  const people = await Promise.all(contactIds.map((contactId) => personOf(ctx, contactId)));
  const loans = await Promise.all(people.map(async (person) => person && ctx.db.get(person.loanId)));
  const loan = loans.find((each) => each && isInWork(each));
  if (!loan) return;
  // It stands in the calendars of colleagues, too.
  const told = await ctx.db
    .query("calendarEvents")
    .withIndex("by_loanId_startsAt", (q) => q.eq("loanId", loan._id).eq("startsAt", startsAt))
    .first();
  await ctx.db.patch(_id, { loanId: loan._id });
  await renewNextAppointment(ctx, loan._id);
  if (told || startsAt <= Date.now()) return;
  await recordActivity(ctx, {
    loan,
    actor: { kind: "member", membershipId },
    actionText: `scheduled "${event.title}"`,
    event: { kind: "appointmentScheduled" },
  });
  await stopOutreachForAppointment(ctx, loan, startsAt);
}
