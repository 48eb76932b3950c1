import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import type { PrebuiltConditionCode } from "@velto/conditions/templates";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { QueryStore } from "@/testing/query-store";
import {
  optimisticallyCopyTemplate,
  optimisticallyRemoveTemplate,
  optimisticallySetGatePolicy,
  optimisticallySetManualReview,
  optimisticallyUpdateStepOptionValue,
} from "./template-writes";

beforeEach(() => vi.useFakeTimers({ now: Date.parse("2026-03-10T15:00:00Z") }));
afterEach(() => vi.useRealTimers());

const FIRST_PAGE = { paginationOpts: { cursor: null, numItems: 20 } };

/** Opens a page with one copied template. */
async function openTemplate(template: PrebuiltConditionCode = "verify_salary_hourly_income") {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin", Caleb: "loan_officer" });
  const nora = company.as("Nora");
  await nora.mutation(api.conditionTemplates.use, { template });
  const list = async () => (await nora.query(api.conditionTemplates.list, FIRST_PAGE)).page;
  const id: string = (await list())[0]!._id;
  const stored = async () => ({ list: await list(), opened: await nora.query(api.conditionTemplates.get, { id }) });
  const before = await stored();
  const store = new QueryStore()
    .add(api.conditionTemplates.list, FIRST_PAGE, { page: before.list })
    .add(api.conditionTemplates.get, { id }, before.opened);
  const shown = () => ({
    list: store.getQuery(api.conditionTemplates.list, FIRST_PAGE)!.page,
    opened: store.getQuery(api.conditionTemplates.get, { id }),
  });
  return { backend, company, nora, id, store, stored, shown, steps: before.opened!.steps };
}
type Opened = Awaited<ReturnType<typeof openTemplate>>;

/** Removes the ids and times that the backend gives to new rows. */
const comparable = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value, (key, each: unknown) => (/^(_id|_creationTime|orgId)$/.test(key) ? "" : each)));

const setReview = async ({ nora, id, store }: Opened, routeKey: string, roles: string[] | null) => {
  optimisticallySetManualReview(store, { id, routeKey, roles }, "pending-1");
  await nora.mutation(api.conditionTemplates.setManualReview, { id, routeKey, roles });
};

test.each<[string, (opened: Opened) => Promise<unknown>]>([
  ["a new review", (opened) => setReview(opened, "electronic_verification", ["processor", "underwriter"])],
  ["other reviewers", (opened) => setReview(opened, "manual_verification", ["underwriter", "loan_officer"])],
  ["no review any more", (opened) => setReview(opened, "manual_verification", null)],
  ["no review where there was none", (opened) => setReview(opened, "electronic_verification", null)],
  [
    "another gate",
    ({ nora, id, store }) => {
      optimisticallySetGatePolicy(store, { id, gatePolicy: "final_approval" });
      return nora.mutation(api.conditionTemplates.setGatePolicy, { id, gatePolicy: "final_approval" });
    },
  ],
  [
    "another document option",
    ({ nora, steps, store }) => {
      const { _id } = steps.find(({ title }) => title === "W-2(s)")!;
      const change = { id: _id, key: "coverage", value: "two_years" };
      optimisticallyUpdateStepOptionValue(store, change);
      return nora.mutation(api.conditionTemplates.updateStepOptionValue, change);
    },
  ],
  [
    "a further copy",
    ({ nora, store }) => {
      vi.setSystemTime(Date.now() + 1000);
      optimisticallyCopyTemplate(store, { template: "verify_alimony_income" }, "pending-1");
      return nora.mutation(api.conditionTemplates.use, { template: "verify_alimony_income" });
    },
  ],
  [
    "no template any more",
    ({ nora, id, store }) => {
      optimisticallyRemoveTemplate(store, { id });
      return nora.mutation(api.conditionTemplates.remove, { id });
    },
  ],
])("the page shows at once what is stored then: %s", async (_what, change) => {
  const opened = await openTemplate();
  await change(opened);
  expect(comparable(opened.shown())).toEqual(comparable(await opened.stored()));
});

test("two people who change the reviewers of a route at once both get their way", async () => {
  const { company, id, nora, stored } = await openTemplate();
  const seenRoles = ["processor", "underwriter"];
  const route = { id, routeKey: "manual_verification", seenRoles };
  await nora.mutation(api.conditionTemplates.setManualReview, { ...route, roles: [...seenRoles, "loan_officer"] });
  await nora.mutation(api.conditionTemplates.setManualReview, { ...route, roles: ["underwriter"] });
  const review = (await stored()).opened!.steps.at(-1)!;
  expect(review.data).toMatchObject({ approvalPolicy: { roles: ["underwriter", "loan_officer"] } });
  await expect(
    company.as("Caleb").mutation(api.conditionTemplates.setManualReview, { ...route, roles: null }),
  ).rejects.toThrow("You don't have permission to do this.");
});

test.each<[string, (opened: Opened) => Promise<unknown>]>([
  [
    "A manual review needs at least one reviewer.",
    ({ nora, id }) =>
      nora.mutation(api.conditionTemplates.setManualReview, { id, routeKey: "manual_verification", roles: [] }),
  ],
  [
    "Choose reviewers from the list.",
    ({ nora, id }) =>
      nora.mutation(api.conditionTemplates.setManualReview, {
        id,
        routeKey: "manual_verification",
        roles: ["borrower"],
      }),
  ],
  [
    "Another step of this template has the review's name.",
    async ({ backend, nora, id, steps }) => {
      await backend.run((ctx) => ctx.db.patch(steps[0]!._id, { key: "electronic_verification_manual_review" }));
      return nora.mutation(api.conditionTemplates.setManualReview, {
        id,
        routeKey: "electronic_verification",
        roles: ["processor"],
      });
    },
  ],
  [
    "Choose one of the offered options.",
    ({ nora, steps }) =>
      nora.mutation(api.conditionTemplates.updateStepOptionValue, {
        id: steps.find(({ title }) => title === "W-2(s)")!._id,
        key: "coverage",
        value: "ten_years",
      }),
  ],
])("refuses with a sentence: %s", async (sentence, change) => {
  await expect(change(await openTemplate())).rejects.toThrow(sentence);
});

test("a template that was copied before keeps what was changed in it", async () => {
  const { nora, id, stored } = await openTemplate("generic_letter_of_explanation");
  await nora.mutation(api.conditionTemplates.setGatePolicy, { id, gatePolicy: "none" });
  await nora.mutation(api.conditionTemplates.use, { template: "generic_letter_of_explanation" });
  expect((await stored()).list).toMatchObject([{ _id: id, gatePolicy: "none" }]);
});
