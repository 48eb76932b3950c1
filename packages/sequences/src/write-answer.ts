import type { LanguageModel } from "@velto/ai/model";
import { writeText } from "@velto/ai/write-text";
import type { SequenceLoanContext } from "./sequence-text";

const INSTRUCTIONS = [
  "You answer a borrower in the name of their loan officer, once, until the officer has time.",
  "Answer from the facts alone. Where they don't answer the question, say that you will find out and get back to them.",
  "Promise no rate, no amount, no date and no approval. Ask for no personal data.",
  "Write in the language of the borrower's message. Asked whether a person writes, say that an assistant does.",
  "Use one to three short, friendly sentences of plain text, without a signature.",
].join("\n");

/** Grief, hardship, quarrels: whoever writes of them must hear from a person, and from no sequence meanwhile. */
const GRAVE =
  /\b(?:passed away|pass(?:ed|ing) of|died|dying|funeral|hospice|cancer|surgery|in (?:the )?hospital|laid off|lost (?:my|his|her|our) jobs?|got fired|divorc\w*|separated|lawyer|attorney|lawsuit|su(?:e|ing) you|complain\w*|scam\w*|fraud\w*|police|bankrupt\w*|foreclos\w*|evict\w*|falleci[oó]|murió|abogad[oa]|divorcio|estafa)(?![\p{L}\p{N}])/iu;

export const isForPerson = (message: string): boolean => GRAVE.test(message);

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
