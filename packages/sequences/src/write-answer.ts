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

const KIN =
  "(?:husband|wife|spouse|partner|mom|mum|mother|dad|father|parents?|son|daughter|brother|sister|grand[a-z]+)";

/** "My father passed last week": no exam, no house and no money. */
const PASSED = `${KIN} (?:has |had |just |recently |suddenly )*passed(?=\\s*(?:[.,;!?]|$)| (?:${[
  "last|this|yesterday|today|recently|suddenly|from|in|two|and|so|before|after",
  "(?:on )?(?:mon|tues|wednes|thurs|fri|satur|sun)day|a (?:few|week|month|year)",
].join("|")}))`;

/** Grief, danger, hardship, quarrels: whoever writes of them must hear from a person, and from no sequence meanwhile. */
const GRAVE = new RegExp(
  `\\b(?:${[
    "passed away|pass(?:ed|ing) of|died|dying|funeral|hospice|miscarr[a-z]+",
    PASSED,
    `lost (?:my|our|the|her|his) (?:baby|${KIN})`,
    "suicid[a-z]+|(?:kill|harm|hurt)(?:ing)? myself|end(?:ing)? my (?:own )?life|want(?:ed)? to die|don['’]?t want to live(?: any ?more)?(?=\\s*(?:[.,;!?]|$))",
    "cancer|chemo[a-z]*|surgery|in (?:the )?(?:hospital|icu)|intensive care|heart attack|had a stroke",
    "laid off|lost (?:my|his|her|our) jobs?|(?:was|were|got|been) (?:fired|let go)|unemployed",
    "(?:house|home) (?:has |was |just )*(?:burn(?:ed|t)|flooded|destroyed)|destroyed (?:my|our) (?:house|home)",
    "divorc[a-z]*|separated|abus(?:ed|ive)|violen(?:t|ce)|restraining order",
    "lawyer|attorney|lawsuit|su(?:e|ing) you|(?:going to|gonna) sue|complain[a-z]*|scam[a-z]*|fraud[a-z]*|police",
    "bankrupt[a-z]*|foreclos[a-z]*|evict[a-z]*",
    "falleci[oó]|murió|matarme|abogad[oa]|divorcio|estafa",
  ].join("|")})(?![\\p{L}\\p{N}])`,
  "iu",
);

export const isForPerson = (message: string): boolean => GRAVE.test(message);

const PATIENCE = 60_000;

interface Talk {
  loan: SequenceLoanContext;
  /** What was written before, the oldest first. */
  said: readonly string[];
  answer: string;
}

/** A rate, an amount or an approval in writing binds the lender, and a clever message may talk a model into one. */
const PROMISE = new RegExp(
  [
    String.raw`\d\s*%|\bper\s?cent\b|\$\s*\d|(?<!\b40)\d\s*(?:k|thousand|million|dollars)\b`,
    // "Up to 450k", but no 401k; "around 6.125", but no telephone number.
    String.raw`(?<![\d.])\d{1,2}\.\d{1,3}(?!\.?\d)`,
    String.raw`(?<!\b(?:once|when|if|until|after) )\b(?:you|loan)(?:['’](?:re|ve|s)| are| have| is| has)(?: been)?(?: \w+)? (?:pre-?)?approved\b`,
  ].join("|"),
  "i",
);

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
