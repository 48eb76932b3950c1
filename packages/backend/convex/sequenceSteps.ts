import type { SequenceTextInput } from "@velto/sequences/sequence-text";
import { HeldBack } from "@velto/sequences/unread-text";
import { writePassage } from "@velto/sequences/write-passage";
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { internalAction, internalMutation, internalQuery } from "./lib/functions";
import { inTime } from "./lib/paging";
import { carryOut as carryOutStep, skipStep } from "./lib/sequences/carryOut";
import { agentOptionsOf } from "./lib/organization/agentOptions";
import { languageModel } from "./partners/languageModel";

// Sequences go on by their stored due times, checked once a minute. A run that waits less than that has a timer as
// well; the later of the two finds the step done.

const vRun = { runId: v.id("sequenceRuns") };
const vStep = { ...vRun, stepId: v.id("outboundSequenceSteps") };

export const findDue = internalQuery({
  args: { until: v.number(), cursor: v.union(v.string(), v.null()) },
  handler: async (ctx, { until, cursor }) => {
    const { page, isDone, continueCursor } = await ctx.db
      .query("sequenceRuns")
      .withIndex("by_status_paused_nextDueAt", (q) =>
        q.eq("status", "running").eq("paused", false).gt("nextDueAt", 0).lte("nextDueAt", until),
      )
      // Each run holds all its texts: a page that exceeds the platform's limits would stop the sequences of all
      // companies.
      .paginate(inTime({ cursor, numItems: 100 }));
    return { runIds: page.map(({ _id }) => _id), cursor: isDone ? null : continueCursor };
  },
});

type Due = { runIds: Id<"sequenceRuns">[]; cursor: string | null };

/** Carries out each run in a transaction of its own, so that thousands of them don't hold up the members' pages. */
export const carryOutDue = internalAction({
  args: {},
  handler: async (ctx): Promise<null> => {
    const until = Date.now();
    let cursor: string | null = null;
    do {
      const due: Due = await ctx.runQuery(internal.sequenceSteps.findDue, { until, cursor });
      for (const runId of due.runIds) {
        try {
          await ctx.runMutation(internal.sequenceSteps.carryOut, { runId });
        } catch (error) {
          console.error("A step of a sequence failed.", error);
          await ctx.runMutation(internal.sequenceSteps.skip, { runId });
        }
      }
      cursor = due.cursor;
    } while (cursor !== null);
    return null;
  },
});

export const carryOut = internalMutation({
  args: {
    ...vRun,
    written: v.optional(
      v.object({
        stepId: vStep.stepId,
        texts: v.record(v.string(), v.string()),
        drafts: v.optional(v.record(v.string(), v.string())),
      }),
    ),
  },
  handler: (ctx, { runId, written }) => carryOutStep(ctx, runId, written),
});

export const skip = internalMutation({ args: vRun, handler: (ctx, { runId }) => skipStep(ctx, runId) });

export const modelRules = internalQuery({
  args: { orgId: v.id("organizations") },
  handler: (ctx, { orgId }) => agentOptionsOf(ctx, orgId),
});

/** Has a model write the open passages of a message. One that can't be written gets its fallback text. */
export const write = internalAction({
  args: {
    ...vStep,
    orgId: v.id("organizations"),
    generations: v.array(v.object({ id: v.string(), input: v.any() })),
  },
  handler: async (ctx, { runId, stepId, orgId, generations }): Promise<null> => {
    const rules: Doc<"agentOptions"> | null = await ctx.runQuery(internal.sequenceSteps.modelRules, { orgId });
    const writeOne = async (input: SequenceTextInput) => writePassage(languageModel(rules), input);
    const texts: Record<string, string> = {};
    /** Passages that only the officer may send. */
    const drafts: Record<string, string> = {};
    await Promise.all(
      generations.map(async ({ id, input }) => {
        try {
          texts[id] = await writeOne(input as SequenceTextInput);
        } catch (error) {
          if (error instanceof HeldBack) drafts[id] = error.draft;
        }
      }),
    );
    await ctx.runMutation(internal.sequenceSteps.carryOut, { runId, written: { stepId, texts, drafts } });
    return null;
  },
});
