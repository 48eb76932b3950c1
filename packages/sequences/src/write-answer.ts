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

/** What the agent writes back to a borrower who answered a sequence. Fails when it has nothing to say. */
export const writeAnswer = (model: LanguageModel, { loan, said, answer }: Talk) =>
  writeText(model, {
    instructions: INSTRUCTIONS,
    prompt: "Answer the borrower's message",
    facts: { ...loan, "officer.messages": said, "borrower.message": answer },
    patience: PATIENCE,
  });
