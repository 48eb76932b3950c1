import { expect, test } from "vitest";
import { readBorrower } from "./read-borrower";

test("a text can't keep the backend busy", () => {
  const everyday =
    "yes yeah sure ok thanks you hi good please so what how is it this that the a my do your i loan again and day";
  for (const word of everyday.split(" ")) {
    const order = { prompt: "", facts: { "borrower.message": `${word} `.repeat(40) + "zebra" } };
    expect(readBorrower(order)).toContain('"answeredBy":"officer"');
  }
});
