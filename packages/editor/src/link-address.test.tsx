import { expect, test } from "vitest";
import { readAddress } from "./link-address";

const INVALID = { error: "Enter a valid URL, such as https://example.com." };
const UNSUPPORTED = { error: "Use an https://, http://, mailto:, or tel: link." };

test.each([
  [" example.com/rates?a=1 ", { href: "https://example.com/rates?a=1" }],
  ["HTTP://Example.com", { href: "HTTP://Example.com" }],
  ["mailto:dana@example.com", { href: "mailto:dana@example.com" }],
  ["tel:+18045550101", { href: "tel:+18045550101" }],
  ["ftp://example.com", UNSUPPORTED],
  ["javascript:alert(1)", UNSUPPORTED],
  // Read as a scheme, not as a host with its port.
  ["example.com:8080/rates", UNSUPPORTED],
  ["https://", INVALID],
  ["two words", INVALID],
])("%j", (typed, expected) => expect(readAddress(typed)).toEqual(expected));
