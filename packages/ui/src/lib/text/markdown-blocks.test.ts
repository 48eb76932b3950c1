import { expect, test } from "vitest";
import { growingBlocks } from "./markdown-blocks";

const sentence = "Camila's rate is 6.25 and snake_case stays. ";

test("a text without paragraphs is drawn in parts, and only the last one changes while it grows", () => {
  const text = sentence.repeat(2500);
  const parts = growingBlocks(text);
  expect(parts.join("")).toBe(text);
  expect(Math.max(...parts.map(({ length }) => length))).toBeLessThan(3100);
  expect(growingBlocks(`${text}One more. And`).slice(0, parts.length - 1)).toEqual(parts.slice(0, -1));
});

test.each([
  ["a short paragraph", sentence],
  ["emphasis", `A **long ${sentence.repeat(90)}** thought.`],
  ["a list", `- ${sentence}\n`.repeat(200)],
  ["a numbered list", `1. ${sentence}\n`.repeat(200)],
  ["code", `\`\`\`\n${sentence.repeat(200)}\n\`\`\``],
])("%s stays whole", (_, text) => {
  expect(growingBlocks(text)).toEqual([text]);
});
