/*
 * Checks that a trimmed name comes before the phone number, a blank one gives way to it, and
 * ten-digit numbers get formatted.
 */
import { expect, it } from "vitest";
import { senderDisplayName } from "./sms-thread";

it.each([
  [{ name: " Dana Whitfield " }, "Dana Whitfield"],
  [{ name: "  ", phoneNumber: "+12165550123" }, "(216) 555-0123"],
  [{ name: "216 555 0123" }, "(216) 555-0123"],
  [{ phoneNumber: "72345" }, "72345"],
  [{}, "Unknown Sender"],
  [undefined, "Unknown Sender"],
])("calls the sender %j %s", (sender, name) => {
  expect(senderDisplayName({ sender })).toBe(name);
});
