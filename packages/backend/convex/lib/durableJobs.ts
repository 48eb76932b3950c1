import { getFunctionName, type Scheduler } from "convex/server";
import { internal } from "../_generated/api";
import type { MutationCtx } from "../_generated/server";

/** Jobs that are due sooner are hardly ever waiting when the data is copied. */
const SHORTEST = 30_000;

/**
 * A copy of the data that is brought back comes without the platform's planned jobs. So each waiting job has a row as
 * well, which it removes when it runs; a regular job plans those anew whose row is left over.
 */
export function withDurableJobs(ctx: MutationCtx): MutationCtx {
  const { db, scheduler } = ctx;
  const runAt: Scheduler["runAt"] = async (time, job, ...args) => {
    const dueAt = Number(time);
    if (dueAt - Date.now() < SHORTEST) return scheduler.runAt(time, job, ...args);
    const id = await db.insert("plannedJobs", { name: getFunctionName(job), args: args[0] ?? {}, dueAt });
    return scheduler.runAt(time, internal.plannedJobs.run, { id });
  };
  const runAfter: Scheduler["runAfter"] = (delay, job, ...args) =>
    delay < SHORTEST ? scheduler.runAfter(delay, job, ...args) : runAt(Date.now() + delay, job, ...args);
  return { ...ctx, scheduler: { ...scheduler, runAt, runAfter } };
}
