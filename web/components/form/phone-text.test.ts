import { expect, test } from "vitest";
import { formatPhone, pastePhone, typePhone } from "./phone-text";

test("typing digit by digit ends in a whole number", () => {
  let field = { shown: "", stored: "" };
  for (const key of "12165550123") field = typePhone(field.shown + key, field.shown);
  expect(field).toEqual({ shown: "(216) 555-0123", stored: "+12165550123" });
  expect(formatPhone("+12165550123")).toBe("(216) 555-0123");
});

test("backspace empties the field without getting stuck at a bracket", () => {
  let field = { shown: "(216) 555-0123", stored: "" };
  let presses = 0;
  for (; field.shown && presses < 20; presses++) field = typePhone(field.shown.slice(0, -1), field.shown);
  expect(field).toEqual({ shown: "", stored: "" });
});

test("a pasted number is never cut", () => {
  expect(pastePhone(" +1 (216) 555-0123 ", 14)).toEqual({ shown: "(216) 555-0123", stored: "+12165550123" });
  expect(pastePhone("+44 20 7946 0958", 14)?.stored).toBe("+44 20 7946 0958");
  expect(pastePhone("555", 14)).toBeUndefined();
});
