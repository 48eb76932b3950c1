import { expect, test } from "vitest";
import { getContactName } from "./contact-name";

test.each([
  [{ fullName: "", firstName: "Ada", lastName: "Thorn" }, "Borrower"],
  [{ lastName: "Thorn", email: "ada@example.com" }, "Thorn"],
  [{ fullName: "", email: "ada@example.com" }, "ada@example.com"],
])("%o is called %s", (contact, name) => {
  expect(getContactName(contact)).toBe(name);
});
