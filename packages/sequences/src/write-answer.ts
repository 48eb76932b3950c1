import type { LanguageModel } from "@velto/ai/model";
import { writeText } from "@velto/ai/write-text";
import type { SequenceLoanContext } from "./sequence-text";

const INSTRUCTIONS = [
  "You answer a borrower in the name of their loan officer, once, until the officer has time.",
  "Answer from the facts alone. Where they don't answer the question, say that you will find out and get back to them.",
  "Promise no rate, no amount, no date and no approval. Ask for no personal data.",
  "Use one to three short, friendly sentences of plain text, without a signature.",
].join("\n");

const PATIENCE = 60_000;

interface Talk {
  loan: SequenceLoanContext;
  /** What was written before, the oldest first. */
  said: readonly string[];
  answer: string;
}

/** A rate or an amount in writing binds the lender, and a clever message may talk a model into one. */
const PROMISE = /\d\s*(?:%|per\s?cent\b)|\$\s*\d/i;

/** What the agent writes back to a borrower who answered a sequence. Fails when it has nothing to say, or says too much. */
export async function writeAnswer(model: LanguageModel, { loan, said, answer }: Talk): Promise<string> {
  const text = await writeText(model, {
    instructions: INSTRUCTIONS,
    prompt: "Answer the borrower's message",
    facts: { ...loan, "officer.messages": said, "borrower.message": answer },
    patience: PATIENCE,
  });
  if (PROMISE.test(text)) throw new Error("The model named a rate or an amount.");
  return text;
}
