/*
 * Tests phone texts by replaying key presses and by reading fixed samples. The random test applies
 * each key twice, to the formatted text through rearrange and to the bare digits, then compares
 * the digits and how many stand before the caret. Amounts go through the same loop, so rearrange
 * is tried with two arrangers.
 */
import { groupDigits } from "@velto/ui/lib/input/number-text";
import { rearrange } from "@velto/ui/lib/input/arrange-typed";
import { dice } from "@velto/utils/testing/dice";
import { expect, test } from "vitest";
import { arrangePhone, PHONE_LENGTH, readPastedPhone, readPhone } from "./phone-text";

const isDigit = /\d/;
const digitsOf = (text: string) => text.replace(/\D/g, "");

/** The text after a key, before it is formatted. "<" is Backspace, ">" is Delete. */
function press({ text, caret }: { text: string; caret: number }, key: string) {
  // Math.max matters at caret 0: slice(0, -1) would copy nearly the whole text in front of itself.
  if (key === "<")
    return { text: text.slice(0, Math.max(0, caret - 1)) + text.slice(caret), caret: Math.max(0, caret - 1) };
  if (key === ">") return { text: text.slice(0, caret) + text.slice(caret + 1), caret };
  return { text: text.slice(0, caret) + key + text.slice(caret), caret: caret + 1 };
}

const KINDS = {
  phone: { arrange: arrangePhone, start: "(216) 555-0123", maxLength: PHONE_LENGTH },
  amount: { arrange: groupDigits, start: "1,250,000", maxLength: 40 },
};

test.each(Object.entries(KINDS))("each key changes the digit at the caret, and no other: %s", (_, kind) => {
  const { below: random } = dice(7);
  let field = { text: kind.start, caret: kind.start.length };
  for (let step = 0; step < 5000; step++) {
    if (random(4) === 0) field.caret = random(field.text.length + 1);
    // No 0 or 1 is typed: formatPhone drops a leading 1 as the country code, which the bare digits
    // would not do.
    const key = random(2) ? "<>"[random(2)]! : "23456789"[random(8)]!;
    if (isDigit.test(key) && field.text.length >= kind.maxLength) continue;

    // The same on the bare digits.
    const digits = { text: digitsOf(field.text), caret: digitsOf(field.text.slice(0, field.caret)).length };
    // With the caret at 6 in "(216) 555-0123", three digits precede it, so Backspace must remove
    // the 6, not just the space.
    const expected = press(digits, key);
    const options = { arrange: kind.arrange, accepts: isDigit, isForward: key === ">" };
    const next = rearrange(press(field, key), field.text, options);
    const seen = { text: digitsOf(next.text), caret: digitsOf(next.text.slice(0, next.caret)).length };
    expect(seen, `${key} at ${field.caret} of ${field.text}`).toEqual(expected);
    field = next;
  }
});

test("an area code whose second digit is a 1 can be replaced from its first digit on", () => {
  const options = { arrange: arrangePhone, accepts: isDigit };
  let field = { text: "(216) 555-0123", caret: 0 };
  for (const key of ">>>614") field = rearrange(press(field, key), field.text, { ...options, isForward: key === ">" });
  expect(field.text).toBe("(614) 555-0123");
});

test.each([
  ["(216) 555-0123", { value: "+12165550123" }],
  ["1 216 555 0123", { value: "+12165550123" }],
  ["+44 20 7946 0958", { value: "+442079460958" }],
  // Ten digits, but a foreign number.
  ["+49 30 123456", { value: "+4930123456" }],
  [" ", { value: "" }],
  ["(216) 55", { value: "(216) 55", isUnfinished: true }],
  ["216 555 0123 x4", { value: "216 555 0123 x4", isUnfinished: false }],
])("reads %j", (text, reading) => {
  // toMatchObject ignores further fields, so the refusal of the last two rows isn't compared.
  expect(readPhone(text)).toMatchObject(reading);
});

test("a pasted number is read whole, a part of one is put in where the caret stands", () => {
  expect(readPastedPhone(" +1 (216) 555-0123 ")).toEqual({ value: "+12165550123" });
  expect(readPastedPhone("Tel.: +1 (216) 555\u20110123")).toEqual({ value: "+12165550123" });
  // The x isn't phone-like and a digit follows it, so NUMBER doesn't match and the text is refused
  // instead of losing the 4.
  expect(readPastedPhone("216 555 0123 x4")?.refusal).toMatch(/ten-digit/);
  // Undefined means a part: phone-like, incomplete and no longer than PHONE_LENGTH.
  expect(readPastedPhone("555")).toBeUndefined();
  expect(readPastedPhone("call me")?.refusal).toMatch(/ten-digit/);
});
