import { expect, it } from "vitest";
import { safeHref } from "./safe-href";

it.each([
  "/loans/NL-214?tab=credit#report",
  "#details",
  "https://example.com/a",
  "mailto:dana@example.com",
  "tel:+12165550123",
])("keeps %s", (href) => {
  expect(safeHref(href)).toBe(href);
});

it.each([
  "javascript:alert(1)",
  " JavaScript:alert(1)",
  "java\tscript:alert(1)",
  "data:text/html,x",
  "file:///etc/passwd",
])("drops %j", (href) => {
  expect(safeHref(href)).toBeUndefined();
});
