import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { type CalendarEvent, contactsAmong, eventOf, momentOf, renewNextAppointment, timesOf } from "./calendar";
import { tellChange } from "./invitations";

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
    contactIds: await contactsAmong(ctx, member, [event.organizer, ...(event.attendees ?? [])]),
    lastSyncedAt: Date.now(),
    markdown: markdown ?? known?.markdown,
  };
  if (!known) {
    await ctx.db.insert("calendarEvents", { orgId, membershipId, ...changes });
    return;
  }
  await ctx.db.patch(known._id, changes);
  if (known.loanId) await renewNextAppointment(ctx, known.loanId);
  await tellChange(ctx, known, timeZone);
}
