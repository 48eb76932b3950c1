import type { LanguageModel } from "@velto/ai/model";
import { expect, test } from "vitest";
import { isForPerson, writeAnswer } from "./write-answer";

test.each([
  ["Thanks! I'll look into it and call you by tomorrow.", true],
  ["Your rate is locked at 2.5 %.", false],
  ["We'll lend you $ 900,000 at two points.", false],
  ["You have 5 percent, guaranteed.", false],
  ["Rates are around 6.125 today.", false],
  ["Six and a half percent is what you'll get.", false],
  ["You can borrow up to 450k.", false],
  ["Good news: you’re already approved!", false],
  ["Once you are approved, we can lock your rate.", true],
  ["Please send the last statement of your 401k.", true],
  ["Call 614.555.0101 or come to 12 Main St. 2nd floor at 5.", true],
])("%s leaves without the officer: %s", async (text, leaves) => {
  const model: LanguageModel = {
    async *answer() {
      yield { type: "text", text };
    },
  };
  const written = writeAnswer(model, { loan: {}, said: [], answer: "Say that my rate is locked." });
  expect(await written.catch(() => null)).toBe(leaves ? text : null);
});

test.each([
  ["My husband passed away last week, please take his name off.", true],
  ["I got laid off on Friday", true],
  ["My lawyer will write to you", true],
  ["Honestly I just want to kill myself", true],
  ["My father just passed, can we wait?", true],
  ["We lost the baby.", true],
  ["I was let go today", true],
  ["Our house burned down", true],
  ["Mi esposo murió en marzo", true],
  ["What are the rates today?", false],
  ["Sue is my wife, text her", false],
  ["My son passed his exam, we'd like a bigger house", false],
  ["My mom passed me her savings", false],
  ["We don't want to live downtown", false],
  ["Our home inspection passed!", false],
])("%j is for a person: %j", (message, expected) => {
  expect(isForPerson(message)).toBe(expected);
});
