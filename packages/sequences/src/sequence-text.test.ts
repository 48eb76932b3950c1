import { expect, test } from "vitest";
import { normalizeSequenceTextInput, sequenceTextInputSchema, type SequenceTextInput } from "./sequence-text";

const input: SequenceTextInput = { channel: "sms", loanContext: {}, message: { before: "", after: "" }, prompt: "Ask" };
const facts = (count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => [`fact${index}`, null]));

test.each<[boolean, string, object]>([
  [true, "200 facts", { loanContext: facts(200) }],
  [false, "201 facts", { loanContext: facts(201) }],
  [false, "a long name of a fact", { loanContext: { ["x".repeat(161)]: true } }],
  [false, "a long fact", { loanContext: { x: "x".repeat(8001) } }],
  [false, "instructions of blanks", { prompt: " \n " }],
])("takes %s for %s", (isTaken, _name, change) => {
  expect(sequenceTextInputSchema.safeParse({ ...input, ...change }).success).toBe(isTaken);
});

test("writes the same wish in the same way", () => {
  const one = normalizeSequenceTextInput({
    ...input,
    loanContext: { b: 1, a: 2 },
    prompt: " Ask  him\n",
    message: { before: "", after: "", subject: "" },
  });
  const other = normalizeSequenceTextInput({ ...input, loanContext: { a: 2, b: 1 }, prompt: "Ask  him" });
  expect(JSON.stringify(one)).toBe(JSON.stringify(other));
});
