import { expect, test } from "vitest";
import { companyDomainPattern } from "./company-domain";

test.each([
  ["harbor.com", true],
  ["loans.harbor-point.co", true],
  [`${"a".repeat(63)}.com`, true],
  [`${"a".repeat(64)}.com`, false],
  [`${"abcdefghi.".repeat(25)}comp`, false],
  ["harbor", false],
  ["harbor.c0m", false],
  ["harbor.c", false],
  ["har_bor.com", false],
  ["-harbor.com", false],
  ["harbor-.com", false],
  ["harbor..com", false],
])("%s", (domain, valid) => {
  expect(companyDomainPattern.test(domain)).toBe(valid);
});
