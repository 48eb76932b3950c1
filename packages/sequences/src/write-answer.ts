/*
 * Has a model answer a borrower's message and lets the answer out only if checkUnread finds it
 * harmless. The facts go to the model first, its reply is checked for shape, and the text is then
 * judged against what the company itself has written. A failure at any of these steps rejects the
 * promise, so the caller gets no unchecked text.
 */
import type { LanguageModel } from "@velto/ai/model";
import { writeJson } from "@velto/ai/write-text";
import { type BusinessHours, hoursWithTimeZone, isOpenAt } from "@velto/definitions/business-hours";
import * as z from "zod/mini";
import { checkUnread } from "./unread-text";

/**
 * Trimming comes before the length check, so an answer of blanks alone becomes "" and fails.
 */
const form = z.object({ text: z.string().check(z.trim(), z.minLength(1)), isSettled: z.boolean() });
export type WrittenAnswer = z.infer<typeof form>;

const INSTRUCTIONS = [
  "You answer a borrower in the name of their loan officer, once, until the officer has time.",
  "Answer from the facts alone. Where they don't answer the question, say that you will find out and get back to them.",
  "Name no rate, amount, date, figure or link, promise no approval and no price, ask for no money and no personal data, and say neither yes nor no.",
  "Asked where the office is, give organization.address word for word.",
  "Asked when somebody can be reached, give organization.businessHours word for word. Offer no call outside of them, and none at once while organization.isOpen is false.",
  "Write in the language of the borrower's message. Asked whether a person writes, say that an assistant does.",
  "Call them by borrower.firstName, and by no name where it is missing.",
  "Use one to three short, friendly sentences of plain text, without a signature.",
  `Give one JSON object and nothing else: "text" is the answer, "isSettled" is false when somebody still has to find out, do or say something after it, and true when nothing is left to do.`,
].join("\n");

const PATIENCE = 60_000;

interface Talk {
  /** Who writes for which company, and to whom. */
  facts: Readonly<Record<string, unknown>>;
  /** What was written before, the oldest first. */
  said: readonly string[];
  answer: string;
  /** When the company can be reached. */
  hours: BusinessHours;
  /** Where its office is. */
  address?: string | undefined;
}

/** What the agent writes back to a borrower who answered a sequence. Fails when it has nothing to say, or says too much. */
export async function writeAnswer(
  model: LanguageModel,
  { facts, said, answer, hours, address }: Talk,
  now: number,
): Promise<WrittenAnswer> {
  // The same string goes to the model and into ownTexts. Hours that are repeated word for word
  // therefore have no figure that checkUnread doesn't know.
  const open = hoursWithTimeZone(hours);
  const written = await writeJson(model, {
    instructions: INSTRUCTIONS,
    prompt: "Answer the borrower's message",
    facts: {
      ...facts,
      "organization.address": address,
      "organization.businessHours": open,
      "organization.isOpen": isOpenAt(hours, now),
      "officer.messages": said,
      "borrower.message": answer,
    },
    form,
    patience: PATIENCE,
  });
  const { text, isSettled } = form.parse(written);
  // The borrower's message is passed as "asked" and not among ownTexts, so its figures don't
  // become known: asked about "5%", an answer with "5%" is held back unless an own text has it
  // too. A missing or empty address is left out.
  const purpose = {
    ownTexts: [...said, open, ...(address ? [address] : [])],
    asked: answer,
    firstName: facts["borrower.firstName"],
  };
  return { text: await checkUnread(model, text, purpose), isSettled };
}
