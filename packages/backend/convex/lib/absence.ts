import type { MutationCtx, QueryCtx } from "../_generated/server";

/** The time of which this data knows nothing. */
export interface Absence {
  from: number;
  to: number;
}

/** Work that takes its time. */
const USUAL_SILENCE = 5 * 60_000;
/** Sequences are over by then. */
const REMEMBERED = 30 * 86_400_000;

/**
 * The program was away, or its data was brought back from a copy: then texts have left since that it doesn't know of, and
 * that it would send again.
 */
export async function absence(ctx: QueryCtx): Promise<Absence | undefined> {
  const now = Date.now();
  const watch = await ctx.db.query("watch").first();
  const known = watch?.absence && now - watch.absence.from < REMEMBERED ? watch.absence : undefined;
  return watch && now - watch.at > USUAL_SILENCE ? { from: known?.from ?? watch.at, to: now } : known;
}

/** Notes each minute that the program is here. */
export async function keepWatch(ctx: MutationCtx): Promise<void> {
  const watch = await ctx.db.query("watch").first();
  const seen = { at: Date.now(), absence: await absence(ctx) };
  if (watch) await ctx.db.replace(watch._id, seen);
  else await ctx.db.insert("watch", seen);
}
