import { expect, test } from "vitest";
import { explainRefusal, readPastedDate } from "./date-text";

const UNFINISHED = "Enter the whole date with a four-digit year, such as 05/01/2024.";

test.each([
  ["02302025", undefined, "February 2025 has no day 30."],
  ["2/29/2025", "2024-03-14", "February 2025 has no day 29."],
  // Only the day or the month was typed.
  ["31", "2024-04-14", "April 2024 has no day 31."],
  ["6", "2024-05-31", "June 2024 has no day 31."],
  ["0230", undefined, UNFINISHED],
  ["", "2024-05-31", UNFINISHED],
])("after the keys %j over %s it says %j", (keys, before, sentence) => {
  expect(explainRefusal(keys, before ? new Date(`${before}T00:00`) : undefined)).toBe(sentence);
});

test.each([
  ["2026-12-25", { value: "2026-12-25" }],
  [" 12/5/2026 ", { value: "2026-12-05" }],
  ["Dec 25, 2026", { value: "2026-12-25" }],
  ["12252026", { value: "2026-12-25" }],
  ["12/25/26", { refusal: UNFINISHED }],
  ["02/30/2025", { refusal: "February 2025 has no day 30." }],
])("reads the pasted text %j", (text, reading) => {
  expect(readPastedDate(text)).toEqual(reading);
});
