import * as z from "zod/mini";

// What the page and the backend ask the web service to write, and what it answers.

export const sequenceLoanContextSchema = z
  .record(
    z.string().check(z.minLength(1), z.maxLength(160)),
    z.union([z.string().check(z.maxLength(8000)), z.number(), z.boolean(), z.null()]),
  )
  .check(z.refine((context) => Object.keys(context).length <= 200, "Too many facts."));
export type SequenceLoanContext = z.infer<typeof sequenceLoanContextSchema>;

const around = z.string().check(z.maxLength(100_000));

export const sequenceTextInputSchema = z.object({
  channel: z.enum(["email", "sms"]),
  loanContext: sequenceLoanContextSchema,
  message: z.object({ before: around, after: around, subject: z.optional(z.string().check(z.maxLength(998))) }),
  prompt: z.string().check(z.trim(), z.minLength(1), z.maxLength(8000)),
});
export type SequenceTextInput = z.infer<typeof sequenceTextInputSchema>;

export const sequenceTextResultSchema = z.object({
  text: z.string().check(z.trim(), z.minLength(1)),
  /** It leaves only when its officer has read it. */
  isHeld: z.optional(z.boolean()),
});
export type SequenceTextResult = z.infer<typeof sequenceTextResultSchema>;

/** Puts requests that ask the same into the same form, so that their JSON can be compared. */
export function normalizeSequenceTextInput(input: SequenceTextInput): SequenceTextInput {
  const { channel, loanContext, message, prompt } = input;
  // By code units, whatever the language of the machine.
  const entries = Object.entries(loanContext).toSorted(([one], [other]) => (one < other ? -1 : one > other ? 1 : 0));
  const { after, before, subject } = message;
  return {
    channel,
    loanContext: Object.fromEntries(entries),
    message: { after, before, ...(subject && { subject }) },
    prompt: prompt.trim(),
  };
}
