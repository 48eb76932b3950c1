/*
 * Has a model write one passage of an e-mail or text message and returns it only after checkUnread
 * has passed it. The officer's prompt serves twice, as the task for the model and as the order
 * that the result is judged by.
 */
import type { LanguageModel } from "@velto/ai/model";
import { writeText } from "@velto/ai/write-text";
import type { SequenceTextInput } from "./sequence-text";
import { checkUnread } from "./unread-text";

const KINDS = { email: "an e-mail", sms: "a text message" };

const instructions = (channel: SequenceTextInput["channel"]) =>
  [
    `You write one passage of ${KINDS[channel]} from a loan officer to a borrower.`,
    "The passage stands between “message.before” and “message.after”: continue them, don't repeat them, and greet or sign only where they leave that open.",
    "Write what you are asked for, and use no facts but those given. Name no figure, amount, rate, date or link that neither the order nor the message holds.",
    "Promise no rate, no savings and no approval, and ask for no money and no personal data. Write plain text without headings, quotes or placeholders.",
    channel === "sms" ? "Use one or two short sentences." : "Use at most a short paragraph.",
    "Answer with the passage alone.",
  ].join("\n");

/** Longer than a working model ever needs. */
const PATIENCE = 60_000;

/** One passage of a message, in the words of a language model. Fails when it has none, or says what only the officer may. */
export async function writePassage(
  model: LanguageModel,
  { channel, loanContext, message, prompt }: SequenceTextInput,
): Promise<string> {
  // The prefix turns the keys of the message into names such as "message.before", by which the
  // instructions refer to them.
  const text = await writeText(model, {
    instructions: instructions(channel),
    prompt,
    facts: {
      ...loanContext,
      ...Object.fromEntries(Object.entries(message).map(([key, value]) => [`message.${key}`, value])),
    },
    patience: PATIENCE,
  });
  const firstName = loanContext["primaryBorrower.firstName"];
  // Figures in the prompt or the message may be repeated. The loan context isn't among these
  // texts, so a figure that stands there alone holds the passage back.
  return checkUnread(model, text, { ownTexts: Object.values(message), order: prompt, firstName });
}
