import { expect, test } from "vitest";
import { applySequenceChange } from "./apply-sequence-change";
import { emptySequenceMessage, type OutboundSequenceStep, type SequenceChange } from "./outbound-sequences";

const wait = { amount: 0, unit: "minutes" } as const;
const call: OutboundSequenceStep = { id: "call", type: "dial", wait, voicemailInstruction: "manual" };
const letter: OutboundSequenceStep = { id: "letter", type: "email", wait, subject: "Hello", body: "B" };
const text: OutboundSequenceStep = { id: "text", type: "sms", wait, body: "T", legacyAllowEmptyFields: true };
const steps = [call, letter, text];

const move = (stepId: string, placement: "before" | "after", targetStepId: string): SequenceChange => ({
  type: "moveStep",
  stepId,
  placement,
  targetStepId,
});

test.each<[string, SequenceChange, OutboundSequenceStep[]]>([
  ["to the end", move("call", "after", "text"), [letter, text, call]],
  ["to the beginning", move("text", "before", "call"), [text, call, letter]],
  ["a new subject", { type: "editEmail", stepId: "letter", subject: "" }, [call, { ...letter, subject: "" }, text]],
  ["a new text", { type: "editSms", stepId: "text", body: "N" }, [call, letter, { ...text, body: "N" }]],
  ["a text for a letter", { type: "editSms", stepId: "letter", body: "N" }, steps],
  [
    "a wait before a call",
    { type: "editWait", stepId: "call", wait: { amount: 2, unit: "days" } },
    [{ ...call, wait: { amount: 2, unit: "days" } }, letter, text],
  ],
  ["removed", { type: "removeStep", stepId: "letter" }, [call, text]],
  ["removed already", { type: "removeStep", stepId: "gone" }, steps],
])("changes only what an edit names: %s", (_name, change, expected) => {
  expect(applySequenceChange(steps, change)).toEqual(expected);
});

test.each<SequenceChange>([
  { type: "addStep", step: { ...text, body: emptySequenceMessage } },
  move("letter", "after", "call"),
  move("letter", "before", "text"),
  move("letter", "before", "letter"),
  move("gone", "before", "letter"),
  move("letter", "before", "gone"),
])("gives the list itself back when nothing changes: %o", (change) => {
  expect(applySequenceChange(steps, change)).toBe(steps);
});
