import type { Infer } from "convex/values";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import type { vAbsence } from "../schema/jobs";

/** A time of which this data knows nothing. */
export type Absence = Infer<typeof vAbsence>;

/** Whoever notes each minute that the program is here may be late. */
const USUAL_SILENCE = 2 * 60_000;
/** Sequences are over by then. */
const REMEMBERED = 30 * 86_400_000;
/** A computer may fall asleep many times a day. */
const MOST = 200;

/** The program was away, or its data was brought back from a copy: what has left since isn't known here. */
async function absences(ctx: QueryCtx): Promise<Absence[]> {
  const now = Date.now();
  const watch = await ctx.db.query("watch").first();
  if (!watch) return [];
  const known = [watch.absence ?? []].flat().filter(({ to }) => now - to < REMEMBERED);
  const isBack = watch.isCopy || now - watch.at > USUAL_SILENCE;
  return isBack ? [...known, { from: watch.at, to: now }].slice(-MOST) : known;
}

/** Those in which something may have left that was due at this time. */
export const absencesAfter = async (ctx: QueryCtx, dueAt: number): Promise<Absence[]> =>
  (await absences(ctx)).filter(({ to }) => dueAt < to);

/** Notes each minute that the program is here. */
export async function keepWatch(ctx: MutationCtx): Promise<void> {
  const watch = await ctx.db.query("watch").first();
  const seen = { at: Date.now(), absence: await absences(ctx) };
  if (watch) await ctx.db.replace(watch._id, seen);
  else await ctx.db.insert("watch", seen);
}
