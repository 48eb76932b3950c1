/*
 * Checks that nested lists are flattened, entries without a message dropped and a repeated message
 * kept once.
 */
import { expect, test } from "vitest";
import { formatFieldErrors } from "./format-field-errors";

test("errors become one line of different messages", () => {
  const issue = { message: "Enter a ZIP code.", path: ["zip"] };
  expect(formatFieldErrors([issue, undefined, [issue, "Too long."], { code: 3 }, ""])).toBe(
    "Enter a ZIP code., Too long.",
  );
});
