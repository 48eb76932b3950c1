import { expect, test } from "vitest";
import { groupMessages, splitMessages } from "./group-messages";

test("a thread in parts has the runs and times of the whole", () => {
  let createdAt = 0;
  const messages = Array.from({ length: 400 }, (_, index) => {
    createdAt += ((index * 7919) % 13) ** 3 * 30_000;
    // One sender writes everything around the end of the second part.
    const participantId = index > 80 && index < 120 ? "ada" : ["nora", "ada", "ada"][((index * 31) % 7) % 3]!;
    return { id: String(index), index, createdAt, participantId };
  });
  const parts = splitMessages(messages);
  expect(parts.map(({ key }) => key)).toEqual([0, 1, 2, 3, 4, 5, 6, 7]);
  expect(parts.flatMap((part) => groupMessages(part.messages, part.lastAt))).toEqual(groupMessages(messages));
  // Arriving messages leave all but the last part unchanged.
  expect(splitMessages(messages.slice(0, 399)).slice(0, 7)).toEqual(parts.slice(0, 7));
});
