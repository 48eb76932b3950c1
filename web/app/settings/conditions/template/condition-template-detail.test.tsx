import { QueryClientProvider } from "@tanstack/react-query";
import { api } from "@velto/backend/convex/_generated/api";
import { copyPrebuiltCondition } from "@velto/conditions/stored-template";
import { ConvexProvider, type ConvexReactClient, type MutationOptions } from "convex/react";
import type { Value } from "convex/values";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { queryClient, queryOptions } from "@/lib/data/query-client";
import { answer } from "@/testing/answer";
import { QueryStore } from "@/testing/query-store";
import { openRouter, WithRouter } from "@/testing/with-router";
import { cb } from "../flow/build-flow";
import { measureNode } from "../flow/flow-nodes";
import type { ConditionTemplateStepRecord } from "../template-writes";
import { ConditionTemplateDetail } from "./condition-template-detail";

const ID = { id: "template" };

/** Opens the copied income template. Each change is shown before the backend answers. */
async function openTemplate(change = (steps: ConditionTemplateStepRecord[]) => steps, role = "org:manager") {
  const { template, steps } = copyPrebuiltCondition("verify_salary_hourly_income");
  const rows = steps.map((step) => ({ ...step, _id: `id of ${step.key}` }) as unknown as ConditionTemplateStepRecord);
  const shown = { conditionTemplate: { ...template, _id: ID.id }, steps: change(rows) };
  const store = new QueryStore().add(api.conditionTemplates.get, ID, shown);
  const { queryKey } = queryOptions(api.conditionTemplates.get, ID);
  answer(api.organizationMemberships.getSelf, {}, { role });
  queryClient.setQueryData(queryKey, shown);
  const mutation = vi.fn(
    async (_name: unknown, args: Record<string, Value>, options?: MutationOptions<typeof args>) => {
      options?.optimisticUpdate?.(store, args);
      queryClient.setQueryData(queryKey, store.getQuery(api.conditionTemplates.get, ID));
      return null;
    },
  );
  await page.viewport(1280, 840);
  await render(
    <QueryClientProvider client={queryClient}>
      <ConvexProvider client={{ mutation } as unknown as ConvexReactClient}>
        <WithRouter router={openRouter("/settings/conditions/template").router}>
          <div className="flex h-dvh flex-col">
            <ConditionTemplateDetail id={ID.id} />
          </div>
        </WithRouter>
      </ConvexProvider>
    </QueryClientProvider>,
  );
  return { shown, sent: () => mutation.mock.calls.map(([, args]) => args) };
}

const button = (name: string) => page.getByRole("button", { name, exact: true });
const panel = (key: string) => document.querySelector<HTMLElement>(`[data-condition-step-key="${key}"]`)!;

test("cards and panels are drawn in the sizes of the layout, and connectors begin where it says", async () => {
  const { shown } = await openTemplate();
  await expect.element(button("W-2(s)")).toBeVisible();
  const { initialNodes } = cb.buildFlowFromTemplate(shown.conditionTemplate.fulfillment, shown.steps);
  const [, first, second] = initialNodes;
  const plan = second!.data as Parameters<typeof measureNode>[0];
  const parts =
    "children" in plan ? plan.children.flatMap((part) => ("children" in part ? [part, ...part.children] : part)) : [];
  expect(parts).toHaveLength(7);
  expect(parts.map(({ key }) => ({ width: panel(key).offsetWidth, height: panel(key).offsetHeight }))).toEqual(
    parts.map(measureNode),
  );
  const fallback = document.querySelector(".react-flow__edge-fallback path")!.getAttribute("d")!;
  const bottom = { x: first!.position.x + first!.width / 2, y: first!.position.y + first!.height };
  expect(fallback).toMatch(new RegExp(`^M\\s?${bottom.x}[ ,]${bottom.y}`));
});

test.each([
  ["a card within two panels", () => userEvent.click(button("WVOE")), "WVOE"],
  [
    "the margin of a panel",
    () => userEvent.click(panel("manual_verification_1"), { position: { x: 3, y: 40 } }),
    "all",
  ],
  ["the panel around all options", () => userEvent.click(page.getByText("Option 1"), { force: true }), "any"],
])("a click on %s opens the innermost step there", async (_place, click, title) => {
  await openTemplate();
  await expect.element(button("WVOE")).toBeVisible();
  await click();
  await expect.element(page.getByRole("dialog", { name: title })).toBeVisible();
});

test("whatever the keyboard reaches moves into view", async () => {
  await openTemplate();
  await expect.element(button("WVOE")).toBeVisible();
  const canvas = document.querySelector(".react-flow")!.getBoundingClientRect();
  const isInView = () => {
    const { left, right, top, bottom } = document.activeElement!.getBoundingClientRect();
    return left >= canvas.left && right <= canvas.right && top >= canvas.top && bottom <= canvas.bottom;
  };
  for (let step = 0; step < 4; step++) await userEvent.click(button("Zoom in"));
  (button("Template actions").element() as HTMLElement).focus();
  const reached: (string | null)[] = [];
  while (reached.at(-1) !== "Zoom in" && reached.length < 20) {
    await userEvent.keyboard("{Tab}");
    await expect.poll(isInView).toBe(true);
    reached.push(document.activeElement!.getAttribute("aria-label"));
  }
  const reviews = ["Add step after route", "Manual Review required"];
  const cards = ["Income eVerify", "Paystub(s)", "W-2(s)", "Verbal VOE", "WVOE", "Verbal VOE"];
  expect(reached).toEqual([...reviews, ...cards, "Zoom in"]);
});

test("the reviewers of a route change while their menu is open, and the last one stays", async () => {
  const { sent } = await openTemplate();
  await userEvent.click(button("Add step after route"));
  await userEvent.click(page.getByRole("menuitem", { name: "Manual Review" }));
  await userEvent.click(button("Manual Review required").first());
  const role = (name: string) => page.getByRole("menuitemcheckbox", { name });
  await userEvent.click(role("Processor"));
  await expect.element(role("Processor")).not.toBeChecked();
  await expect.element(role("Underwriter")).toHaveAttribute("aria-disabled", "true");
  await userEvent.click(role("Loan Officer"));
  await expect.element(role("Underwriter")).not.toHaveAttribute("aria-disabled", "true");
  await userEvent.click(page.getByRole("menuitem", { name: "Remove Manual Review" }));
  await expect.element(button("Add step after route")).toBeVisible();
  const route = { ...ID, routeKey: "electronic_verification" };
  expect(sent()).toEqual([
    { ...route, roles: ["processor", "underwriter"], seenRoles: [] },
    { ...route, roles: ["underwriter"], seenRoles: ["processor", "underwriter"] },
    { ...route, roles: ["underwriter", "loan_officer"], seenRoles: ["underwriter"] },
    { ...route, roles: null, seenRoles: ["underwriter", "loan_officer"] },
  ]);
});

test("a template whose steps form no flow says so, and can still be deleted", async () => {
  await openTemplate((steps) => steps.filter(({ key }) => key !== "manual_verification"));
  await expect.element(page.getByText("Missing condition template step: manual_verification")).toBeVisible();
  await userEvent.click(button("Template actions"));
  await userEvent.click(page.getByRole("menuitem", { name: "Delete Template" }));
  await expect.element(page.getByText("Deleting template…")).toBeVisible();
});

test("a member who may not change templates reads them without being offered a change", async () => {
  const { sent } = await openTemplate(undefined, "org:processor");
  await userEvent.click(button("Manual Review required").or(button("Add step after route")).first());
  await expect.element(page.getByRole("menuitem", { name: "Manual Review" })).toHaveAttribute("aria-disabled", "true");
  await expect.element(button("Template actions")).not.toBeInTheDocument();
  expect(sent()).toEqual([]);
});
