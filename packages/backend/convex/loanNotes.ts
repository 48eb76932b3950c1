import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import type { QueryCtx } from "./_generated/server";
import { fail } from "./lib/errors";
import { memberMutation, memberQuery } from "./lib/functions";
import { loanByKey } from "./lib/loan/loanAccess";
import { insertSnapshot, notesOf, PART_LENGTH, snapshotOf } from "./lib/loan/notes";
import { cutText } from "./lib/text";

/** The most changes in one answer. An editor that is further behind asks again from there. */
const MOST_STEPS = 4_000;
const MOST_TEXT = 4_000_000;
const MOST_SUBMITTED = 1_000;

const OUTDATED = "These notes no longer exist as they were. Open the loan again.";

type Loan = Id<"newLoans">;

const joined = (parts: Doc<"loanNoteSnapshots">[]) => parts.map(({ text }) => text).join("");

/** The changes after a version, oldest first, with the ids of the editors that made them. */
async function stepsAfter({ db }: QueryCtx, loanId: Loan, version: number) {
  const steps: string[] = [];
  const clientIds: (string | number)[] = [];
  const rows = db
    .query("loanNoteSteps")
    .withIndex("by_loanId_version_part", (q) => q.eq("loanId", loanId).gt("version", version));
  let length = 0;
  for await (const { part, text, clientId } of rows) {
    if (part > 0) steps.push(steps.pop()! + text);
    else {
      if (steps.length === MOST_STEPS || length > MOST_TEXT) break;
      steps.push(text);
      clientIds.push(clientId);
    }
    length += text.length;
  }
  return { steps, clientIds };
}

/** Notes that were stored unreadable could never be opened again. */
function checkReadable(text: string, member: "type" | "stepType"): void {
  try {
    const value: unknown = JSON.parse(text);
    if (typeof value === "object" && value !== null && member in value) return;
  } catch {
    // As below.
  }
  fail("These notes can't be stored.");
}

export const getSnapshot = memberQuery({
  right: "staff",
  args: { id: v.string() },
  handler: async (ctx, { id }) => {
    const parts = await snapshotOf(ctx, (await loanByKey(ctx, id))._id);
    return parts.length > 0 ? { content: joined(parts), version: parts[0]!.version } : { content: null, version: 0 };
  },
});

export const latestVersion = memberQuery({
  right: "staff",
  args: { id: v.string() },
  handler: async (ctx, { id }) => (await notesOf(ctx, (await loanByKey(ctx, id))._id))?.latestVersion ?? null,
});

export const getSteps = memberQuery({
  right: "staff",
  args: { id: v.string(), version: v.number() },
  handler: async (ctx, { id, version }) => stepsAfter(ctx, (await loanByKey(ctx, id))._id, version),
});

/** Keeps the whole text from time to time, so that opening notes needn't repeat every change since their beginning. */
export const submitSnapshot = memberMutation({
  right: "staff",
  args: { id: v.string(), version: v.number(), content: v.string() },
  handler: async (ctx, { id, version, content }) => {
    const { _id: loanId } = await loanByKey(ctx, id);
    const notes = await notesOf(ctx, loanId);
    if (!Number.isSafeInteger(version) || version < 1 || version > (notes?.latestVersion ?? version)) fail(OUTDATED);
    if (!notes) await ctx.db.insert("loanNotes", { loanId, latestVersion: version });
    const stored = await snapshotOf(ctx, loanId);
    if (stored.length > 0 && version <= stored[0]!.version) {
      // Two editors opened empty notes at once: both may go on only if they began with the same text.
      const differs = version === 1 && stored[0]!.version === 1 && joined(stored) !== content;
      return differs ? fail("Someone else has just begun these notes. Open the loan again.") : null;
    }
    checkReadable(content, "type");
    for (const { _id } of stored) await ctx.db.delete(_id);
    await insertSnapshot(ctx, { loanId, version, content });
    return null;
  },
});

/**
 * Adds changes made to the latest version. An editor with an older version first gets the missing changes, and makes
 * its own anew on top of them.
 */
export const submitSteps = memberMutation({
  right: "staff",
  args: {
    id: v.string(),
    version: v.number(),
    clientId: v.union(v.string(), v.number()),
    steps: v.array(v.string()),
  },
  handler: async (ctx, { id, version, clientId, steps }) => {
    const { _id: loanId } = await loanByKey(ctx, id);
    const notes = await notesOf(ctx, loanId);
    // An empty answer would make the editor try again for ever.
    if (!notes || !(version <= notes.latestVersion)) fail(OUTDATED);
    if (version < notes.latestVersion)
      return { status: "needs-rebase" as const, ...(await stepsAfter(ctx, loanId, version)) };
    if (steps.length > MOST_SUBMITTED) fail("Too many changes at once.");
    for (const [index, step] of steps.entries()) {
      checkReadable(step, "stepType");
      for (const [part, text] of cutText(step, PART_LENGTH).entries())
        await ctx.db.insert("loanNoteSteps", { loanId, version: version + index + 1, part, clientId, text });
    }
    await ctx.db.patch(notes._id, { latestVersion: version + steps.length });
    return { status: "synced" as const };
  },
});
