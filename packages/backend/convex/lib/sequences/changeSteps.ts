import { LONGEST } from "@velto/definitions/limits";
import { applySequenceChange } from "@velto/sequences/apply-sequence-change";
import { mergeMessage } from "@velto/sequences/merge-message";
import { LONGEST_WAIT, type OutboundSequenceStep, type SequenceChange } from "@velto/sequences/outbound-sequences";
import { sameValue } from "@velto/utils/same-value";
import { ConvexError } from "convex/values";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { fail } from "../errors";
import { mergeChange, NEWER, type Seen } from "../mergeChange";
import { without } from "../rows";

type Sequence = Doc<"outboundSequences">;

/** In their order. */
export async function stepRowsOf(ctx: QueryCtx, sequenceId: Id<"outboundSequences">) {
  const rows = await ctx.db
    .query("outboundSequenceSteps")
    .withIndex("by_sequenceId_position", (q) => q.eq("sequenceId", sequenceId))
    .collect();
  return rows.filter(({ isRemoved }) => !isRemoved);
}

function isDocument(body: string): boolean {
  try {
    return (JSON.parse(body) as { type?: unknown } | null)?.type === "doc";
  } catch {
    return false;
  }
}

function checkFields(fields: OutboundSequenceStep | SequenceChange): void {
  const { wait, subject = "", body }: Partial<Extract<OutboundSequenceStep, { type: "email" }>> = fields as object;
  if (wait && !(wait.amount >= 0 && wait.amount <= LONGEST_WAIT)) fail("Choose a wait between 0 and 525,600.");
  if (subject.length > LONGEST.mailSubject) fail(`Use ${LONGEST.mailSubject} characters or fewer in the subject.`);
  if (body !== undefined && body.length > LONGEST.messageDocument) fail("This message is too long.");
  if (body !== undefined && !isDocument(body)) fail("This message can't be read. Write it again.");
}

/** The edit beside what others have changed since. Of a message, whose whole text travels, each keeps their words. */
function besideOthers(
  steps: OutboundSequenceStep[],
  change: SequenceChange,
  seen: Seen | undefined,
  of: string,
): SequenceChange {
  if (!seen || change.type === "addStep" || change.type === "removeStep" || change.type === "moveStep") return change;
  const step = steps.find(({ id }) => id === change.stepId);
  if (!step) return change;
  const { body: seenBody, ...fields } = seen.fields;
  const merged = mergeChange(
    step,
    change,
    { ...seen, fields: without(fields, "type", "stepId") },
    { of, parts: ["wait"] },
  );
  const isText = "body" in merged && merged.body !== undefined && "body" in step && typeof seenBody === "string";
  if (!isText || ![step.body, seenBody].every(isDocument)) return merged;
  return { ...merged, body: mergeMessage(step.body, merged.body!, seenBody) };
}

/**
 * Whether a step or sequence stays, because its deletion had to wait for the line and it has changed meanwhile. The member who
 * deleted it is asked.
 */
export function staysChanged(hasChanged: boolean, seen: Seen | undefined, what: string): boolean {
  if (!hasChanged || !seen || seen.newer === "replace") return false;
  if (seen.newer === "keep") return true;
  throw new ConvexError({ code: NEWER, message: `${what} was changed meanwhile. Delete it all the same?`, fields: [] });
}

/**
 * Stores what one edit has changed, beside what others have changed meanwhile. Returns whether its step still exists:
 * words written into a removed step must neither bring it back by themselves nor seem stored.
 */
export async function changeSteps(
  ctx: MutationCtx,
  sequence: Sequence,
  given: SequenceChange,
  seen?: Seen,
): Promise<{ isThere: boolean }> {
  checkFields(given.type === "addStep" ? given.step : given);
  const rows = await stepRowsOf(ctx, sequence._id);
  const steps = rows.map(({ step }) => step);
  const removed = given.type === "removeStep" ? steps.find(({ id }) => id === given.stepId) : undefined;
  const isRewritten = removed !== undefined && !sameValue(removed, seen?.fields["change"]);
  if (staysChanged(isRewritten, seen, `${sequence.name}: This step`)) return { isThere: true };
  const change = besideOthers(steps, given, seen, sequence.name);
  const isEdit = change.type === "editWait" || change.type === "editEmail" || change.type === "editSms";
  if (isEdit && !steps.some(({ id }) => id === change.stepId)) return { isThere: false };
  const changed = applySequenceChange(steps, change);
  if (changed === steps) return { isThere: true };
  const updatedAt = Date.now();
  for (const [index, step] of changed.entries()) {
    const row = rows.find((one) => one.step.id === step.id);
    if (!row) {
      const position = Math.max(-1, ...rows.map((one) => one.position)) + 1;
      const { orgId, _id: sequenceId } = sequence;
      await ctx.db.insert("outboundSequenceSteps", { orgId, sequenceId, position, revision: 1, updatedAt, step });
    } else if (row.step !== step) {
      await ctx.db.patch(row._id, { step, revision: row.revision + 1, updatedAt });
    } else if (change.type === "moveStep" && row.position !== index) {
      await ctx.db.patch(row._id, { position: index, updatedAt });
    }
  }
  for (const row of rows)
    if (!changed.some(({ id }) => id === row.step.id)) await ctx.db.patch(row._id, { isRemoved: true, updatedAt });
  await ctx.db.patch(sequence._id, { updatedAt });
  return { isThere: true };
}
