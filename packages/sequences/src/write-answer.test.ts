import type { LanguageModel } from "@velto/ai/model";
import { expect, test } from "vitest";
import { writeAnswer } from "./write-answer";

test.each([
  ["Thanks! I'll look into it and call you by tomorrow.", true],
  ["Your rate is locked at 2.5 %.", false],
  ["We'll lend you $ 900,000 at two points.", false],
  ["You have 5 percent, guaranteed.", false],
])("%s leaves without the officer: %s", async (text, leaves) => {
  const model: LanguageModel = {
    async *answer() {
      yield { type: "text", text };
    },
  };
  const written = writeAnswer(model, { loan: {}, said: [], answer: "Say that my rate is locked." });
  expect(await written.catch(() => null)).toBe(leaves ? text : null);
});
