import { makeFunctionReference } from "convex/server";
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { internalMutation } from "./lib/functions";

/** Starts a job whose time has come. A second call finds no row and does nothing. */
export const run = internalMutation({
  args: { id: v.id("plannedJobs") },
  handler: async (ctx, { id }) => {
    const job = await ctx.db.get(id);
    if (!job) return;
    await ctx.db.delete(id);
    await ctx.scheduler.runAfter(0, makeFunctionReference<"mutation">(job.name), job.args);
  },
});

const MINUTE = 60_000;

/**
 * Starts the jobs whose timers the platform has lost. One that can't be started is put off for an hour, so that it
 * doesn't block the others.
 */
export const takeUp = internalMutation({
  args: {},
  handler: async (ctx) => {
    const now = Date.now();
    const lost = await ctx.db
      .query("plannedJobs")
      .withIndex("by_dueAt", (q) => q.lte("dueAt", now - MINUTE))
      .take(100);
    for (const { _id: id } of lost) {
      await ctx.db.patch(id, { dueAt: now + 60 * MINUTE });
      await ctx.scheduler.runAfter(0, internal.plannedJobs.run, { id });
    }
    if (lost.length === 100) await ctx.scheduler.runAfter(0, internal.plannedJobs.takeUp, {});
  },
});
