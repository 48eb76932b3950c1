import type { LoanFilter } from "@velto/loan/views/filters";
import { expect, test } from "vitest";
import { getEffectiveLoanViewFilters } from "./saved-views";
import { getLoanListContext, getLoanViewHref } from "@/app/pipeline/list/scope";
import { getLoanViewIcon } from "./view-icon";

const filter = (id: string, field: string, operator: string, ...values: unknown[]) =>
  ({ id, field, operator, values }) as LoanFilter;
const stage = filter("1", "stage", "equals", "closing");

test("a view's filters and those of the address apply once each, and only when they narrow", () => {
  const source = filter("2", "leadProviderId", "equals", "web");
  const added = [filter("other", "leadProviderId", "equals", "web"), filter("3", "state", "is_any_of")];
  expect(getEffectiveLoanViewFilters({ filters: [stage, source] }, added)).toEqual([stage, source]);
  expect(getEffectiveLoanViewFilters({ filters: [{ ...stage, field: "gone" }] }, [stage])).toEqual([stage]);
});

test("older icons are drawn as the picker would", () => {
  const icons = [
    { title: "hour_glass", color: "gold" },
    { title: "Nothing Like It", color: "#ABCDEF" },
  ].map((icon) => getLoanViewIcon(icon));
  expect(icons).toMatchObject([
    { icon: "IconHourglass", sourceColor: "#8b8b8b" },
    { icon: "IconLayersThree", sourceColor: "#ABCDEF", label: "Nothing Like It" },
  ]);
  expect(getLoanViewIcon({ type: "emoji", value: "🔑", title: "Key" })).toMatchObject({ emoji: "🔑", label: "Key" });
  expect(getLoanViewIcon(null)).toBeUndefined();
});

test("a path tells its list, and a view's id stays one part of it", () => {
  expect(getLoanListContext("/teams/A%20B/loans/opportunities")).toEqual({ teamIdentifier: "A B", view: "qualified" });
  expect(getLoanListContext("/workspace/views")).toMatchObject({ initialScope: "organization", view: "all" });
  expect(getLoanListContext("/my-loans/constructor").view).toBe("all");
  expect(getLoanViewHref("a/b", "A B")).toBe("/teams/A%20B/loans/view/a%2Fb");
});
