import { expect, test } from "vitest";
import { groupSequenceSteps, waitText } from "./group-sequence-steps";
import type { OutboundSequenceStep } from "./outbound-sequences";

/** The builder's column as text. */
const column = (...waits: [number, OutboundSequenceStep["wait"]["unit"]][]) =>
  groupSequenceSteps(
    waits.map(([amount, unit], id) => ({ id: `${id}`, type: "dial", wait: { amount, unit } })),
  ).flatMap(({ day, steps }) => [
    `Day ${day}`,
    ...steps.flatMap(({ step, showWait }) => [...(showWait ? [waitText(step.wait)] : []), step.id]),
  ]);

test.each([
  [
    column([0, "minutes"], [30, "minutes"], [0, "minutes"], [1, "days"]),
    ["Day 1", "0", "30 minutes", "1", "2", "Day 2", "3"],
  ],
  [column([2, "days"]), ["Day 3", "0"]],
  [column([0, "minutes"], [25, "hours"]), ["Day 1", "0", "Day 2", "25 hours", "1"]],
  [column([1400, "minutes"], [90, "minutes"]), ["Day 1", "1400 minutes", "0", "Day 2", "90 minutes", "1"]],
  [column([1, "minutes"], [1, "hours"]), ["Day 1", "1 minute", "0", "1 hour", "1"]],
])("puts steps under their day, with the waits that no heading tells", (drawn, expected) => {
  expect(drawn).toEqual(expected);
});
