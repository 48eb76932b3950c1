import type { Infer } from "convex/values";
import { internal } from "../_generated/api";
import type { Doc } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import type { vAbsence } from "../schema/jobs";

/** A time in which the program was away, so that this data doesn't know what happened. */
export type Absence = Infer<typeof vAbsence>;

const MINUTE = 60_000;
/** The program notes each minute that it runs; a note may be this late without an absence. */
const USUAL_SILENCE = 2 * MINUTE;
/** Sequences are over by then. */
const REMEMBERED = 30 * 86_400_000;
/** A computer may fall asleep many times a day. */
const MOST = 200;
/** How long a telephone company that can't be reached may keep messages waiting. */
const LONGEST_ASKING = 60 * MINUTE;

const isBack = ({ isCopy, at }: Doc<"watch">) => isCopy || Date.now() - at > USUAL_SILENCE;

/** The program was away, or its data was brought back from a copy: what has left since isn't known here. */
function absencesIn(watch: Doc<"watch"> | null): Absence[] {
  const now = Date.now();
  // An absence that ends in the future comes from a wrong clock.
  const known = [watch?.absence ?? []].flat().filter(({ to }) => to <= now && now - to < REMEMBERED);
  return watch && isBack(watch) ? [...known, { from: watch.at, to: now }].slice(-MOST) : known;
}

/** Those in which something may have left that was due at this time. */
export const absencesAfter = async ({ db }: QueryCtx, dueAt: number): Promise<Absence[]> =>
  absencesIn(await db.query("watch").first()).filter(({ to }) => dueAt < to);

/** When all texts that people sent during an absence will have been fetched, one of which may be STOP; else 0. */
export async function missedTextsReadBy({ db }: QueryCtx): Promise<number> {
  const watch = await db.query("watch").first();
  return watch && (watch.deafSince !== undefined || isBack(watch)) ? Date.now() + MINUTE : 0;
}

/** Notes each minute that the program is here. */
export async function keepWatch({ db, scheduler }: MutationCtx): Promise<void> {
  const now = Date.now();
  const watch = await db.query("watch").first();
  const absence = absencesIn(watch);
  const since = watch?.deafSince ?? (watch && isBack(watch) ? watch.at : undefined);
  const deafSince = now - (absence.at(-1)?.to ?? 0) < LONGEST_ASKING ? since : undefined;
  if (watch) await db.replace(watch._id, { at: now, absence, deafSince });
  else await db.insert("watch", { at: now });
  if (deafSince !== undefined) await scheduler.runAfter(0, internal.missedTexts.receive, { since: deafSince });
}
