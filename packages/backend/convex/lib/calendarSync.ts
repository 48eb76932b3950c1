import { internal } from "../_generated/api";
import type { Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { calendarPartner } from "../partners/calendar";

/** Whoever booked looks for the outcome for a minute and a half. */
const LONGEST_SYNC = 80_000;

/** Without a calendar nothing need be waited for: the appointment stands all the same, and says what is missing. */
function delay(): number {
  try {
    return calendarPartner().delay;
  } catch {
    return 0;
  }
}

/** Puts an appointment into its owner's connected calendar. */
export async function startSync(ctx: MutationCtx, id: Id<"calendarEvents">, timeZone: string): Promise<void> {
  await ctx.scheduler.runAfter(delay(), internal.calendarSync.add, { id, timeZone });
  await ctx.scheduler.runAfter(LONGEST_SYNC, internal.calendarSync.giveUp, { id });
}
