import { expect, test } from "vitest";
import { badgesOf } from "./badges-of-failures";
import type { LoanFailure } from "./failure-details";

test("a failure has a badge for each of its labels, else one with its title", () => {
  const failure = (id: string, result: Partial<LoanFailure["result"]>): LoanFailure => ({
    id,
    title: "Missing County",
    result: { severity: "error", message: "", suggestions: [], ...result },
  });
  const badges = badgesOf([
    failure("county", {}),
    failure("limit", { badgeLabels: ["Above Limit"] }),
    failure("papers", { badgeLabels: ["Pay Stub", "W-2"] }),
    failure("credit", { severity: "info", badgeLabels: ["Credit"] }),
  ]);
  expect(badges.map(({ id, label }) => [id, label])).toEqual([
    ["county", "Missing County"],
    ["limit", "Above Limit"],
    ["papers-pay stub", "Pay Stub"],
    ["papers-w-2", "W-2"],
  ]);
});
