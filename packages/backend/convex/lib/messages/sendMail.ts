import { LONGEST } from "@velto/definitions/limits";
import type { Infer } from "convex/values";
import * as z from "zod/mini";
import { internal } from "../../_generated/api";
import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import type { vLetter } from "../../schema/messaging";
import { fail } from "../errors";
import { without } from "../rows";
import { cutText } from "../text";

const MINUTE = 60_000;

/** For letters that wait until somebody decides that they may leave. */
export const UNTIL_ASKED = Number.MAX_SAFE_INTEGER;

const address = z.email();

/** One address and nothing else: a comma or a line break would name further people. */
export const isMailAddress = (text: string) => address.safeParse(text).success;

/**
 * The one way for functions to send mail. The letter leaves after the mutation, once for each `messageId`, and is repeated
 * until the web service has it.
 */
export async function sendMail(ctx: MutationCtx, letter: Infer<typeof vLetter>): Promise<void> {
  if (!isMailAddress(letter.to)) fail("Enter a valid email address.");
  const [subject = ""] = cutText(letter.subject.replaceAll(/\s+/g, " ").trim(), LONGEST.mailSubject);
  const id = await ctx.db.insert("outgoingMail", { ...letter, subject, dueAt: Date.now() + MINUTE });
  await ctx.scheduler.runAfter(0, internal.mail.send, { id });
}

/**
 * Something has changed for a waiting letter: asks anew whether it may leave, as if it had just been written. If the
 * web service is taking it at this moment, it recognises the letter by its `messageId`.
 */
export async function askAgain(ctx: MutationCtx, messageId: Id<"emailMessages">): Promise<void> {
  const letter = await ctx.db
    .query("outgoingMail")
    .withIndex("by_messageId", (q) => q.eq("messageId", messageId))
    .first();
  if (!letter) return;
  await ctx.db.delete(letter._id);
  await ctx.db.insert("outgoingMail", {
    ...without(letter, "_id", "_creationTime"),
    dueAt: Date.now() + MINUTE,
  });
}
