/*
 * Runs writeAnswer against a fake model and checks that an answer may repeat the company's hours
 * but not name a time outside them. One reply serves both calls, since it holds the fields of the
 * answer and of the judgement. "9:30" is in none of the company's words, so that answer is held
 * back before the model would judge it.
 */
import type { LanguageModel } from "@velto/ai/model";
import { getDefaultBusinessHours } from "@velto/definitions/business-hours";
import { expect, test } from "vitest";
import { HeldBack } from "./unread-text";
import { writeAnswer } from "./write-answer";

const HOURS = "Mon–Fri 9:00 AM–5:00 PM, Central Time";

test.each([
  [`We're here ${HOURS}.`, true],
  ["We're here until 9:30 PM.", false],
])("hours are told as the company has set them: %s", async (text, leaves) => {
  const asked: string[] = [];
  const model = {
    async *answer({ messages }: Parameters<LanguageModel["answer"]>[0]) {
      asked.push(JSON.stringify(messages));
      yield {
        type: "text",
        text: JSON.stringify({ text, isSettled: true, sentences: [{ words: text, says: "repeats" }] }),
      };
    },
  } as unknown as LanguageModel;
  const talk = { facts: {}, said: [], answer: "When are you open?", hours: getDefaultBusinessHours("tx") };
  // This is a Sunday, noon in Central Time, so hours from Monday to Friday give isOpen as false.
  const written = writeAnswer(model, talk, Date.parse("2027-01-03T18:00:00Z")).catch((error: unknown) => error);
  expect(await written).toEqual(leaves ? { text, isSettled: true } : new HeldBack(text));
  expect(asked[0]).toContain(HOURS);
  // The model that judges an answer also sees the question.
  expect(asked.filter((each) => !each.includes("When are you open?"))).toEqual([]);
  expect(asked[0]).toContain(String.raw`\"organization.isOpen\":false`);
});
