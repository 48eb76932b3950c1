import schema from "@velto/backend/convex/schema";
import { api, internal } from "@velto/backend/convex/_generated/api";
import { LOAN_LIST_VIEWS } from "@velto/loan/views/views";
import { ConvexClient, ConvexHttpClient } from "convex/browser";
import { anyApi, type FunctionReference, mutationGeneric, queryGeneric } from "convex/server";
import { type GenericId, v } from "convex/values";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { modules } from "./backend";
import { startDeployment } from "./deployment";
import type { Modules } from "./functions";

const address = { addressLine1: "118 Quarry Lane", city: "Columbus", postalCode: "43215", stateCode: "oh" };
const person = { firstName: "Ada", lastName: "Thornquist", email: "ada@example.com", mobilePhone: "6145550101" };

const member = (role: string) => ({
  table: "member",
  id: "nora@coo",
  row: { userId: "nora", organizationId: "coo", role },
});

// Fixes the clock: a list of the last 30 days changes with each hour.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: Date.UTC(2027, 0, 15, 12, 30) }));
afterEach(() => void vi.useRealTimers());

/** A company whose administrator is Nora. */
async function open(more: Modules = {}) {
  const deployment = await startDeployment({ modules: { ...modules, ...more }, schema, adminKey: "key" });
  const nora = new ConvexHttpClient(deployment.url);
  const identity = { subject: "nora", sessionId: "desk", activeOrganizationId: "coo" };
  const asNora = (client: object) =>
    (client as { setAdminAuth(key: string, identity: object): void }).setAdminAuth("key", identity);
  asNora(nora);
  const mirror = (...changes: object[]) =>
    nora.mutation(internal.mirror.apply as unknown as FunctionReference<"mutation">, { changes });
  await mirror(
    { table: "user", id: "nora", row: { name: "Nora", email: "nora@example.com" } },
    { table: "session", id: "desk", row: { userId: "nora", expiresAt: "2100-01-01T00:00:00Z" } },
    { table: "organization", id: "coo", row: { name: "Company", slug: "coo" } },
    member("admin"),
  );
  await nora.action(internal.demo.create as unknown as FunctionReference<"action">, {
    organizationAuthId: "coo",
    size: "empty",
  });
  const [source] = await nora.query(api.leadProviders.list, {});
  const addLoan = () => nora.mutation(api.loans.create, { address, person, leadSourceId: source!._id });
  return { deployment, nora, asNora, mirror, addLoan };
}

test("every loan list follows a change, also without a time, and after the reader got another role", async () => {
  const { deployment, nora, asNora, mirror, addLoan } = await open();
  const live = new ConvexClient(deployment.url, { logger: false });
  asNora(live.client);
  for (let count = 0; count < 3; count++) await addLoan();

  const shown: Record<string, string[]> = {};
  for (const view of LOAN_LIST_VIEWS) {
    const args = { view, filters: [], paginationOpts: { cursor: null, numItems: 2 } };
    live.onUpdate(
      api.loans.list,
      args,
      ({ page }) => (shown[view] = page.map((loan) => loan.identifier)),
      (error) => (shown[view] = [error.message]),
    );
  }
  live.onUpdate(
    api.loans.search,
    { searchQuery: "", paginationOpts: { cursor: null, numItems: 5 } },
    ({ page }) => (shown.search = page.map((loan) => loan.identifier)),
    (error) => (shown.search = [error.message]),
  );
  let closed = 0;
  live.onUpdate(api.loans.counts, {}, (counts) => (closed = counts.closed));
  await expect.poll(() => Object.keys(shown).length).toBe(LOAN_LIST_VIEWS.length + 1);
  const first = { view: "all" as const, paginationOpts: { cursor: null, numItems: 3 } };
  const { page } = await nora.query(api.loans.list, { ...first, filters: [] });
  // No loan is closed yet, and the database sorts a missing date before all others.
  const closedEarly = { id: "1", field: "closedAt", operator: "before", values: [Date.now()] };
  expect((await nora.query(api.loans.list, { ...first, filters: [closedEarly] })).page).toEqual([]);
  for (const loan of page) {
    await nora.mutation(api.loans.updateWorkspace, { loanId: loan._id, stage: "postClosing" });
    await expect.poll(() => shown.closed).toContain(loan.identifier);
  }
  await expect.poll(() => closed).toBe(3);
  // Loan officers find their own loans only, which makes it another query.
  await mirror(member("loan_officer"));
  const { identifier } = await addLoan();
  await expect.poll(() => shown.search).toContain(identifier);
  await live.close();
  await deployment.close();
});

test("among thousands somebody is found by a half-typed number, and looked up by one that all share", async () => {
  /** Rows like a given one. */
  const fill = mutationGeneric({
    args: { table: v.string(), like: v.any(), rows: v.array(v.any()) },
    handler: async ({ db }, { table, like, rows }) => {
      const { _id, _creationTime, ...row } = like as Record<string, unknown>;
      for (const other of rows) await db.insert(table, { ...row, ...(other as object) });
    },
  });
  const get = queryGeneric(({ db }, { id }: { id: string }) => db.get(id as GenericId<string>));
  const { deployment, nora, addLoan } = await open({ fill: { fill, get } });
  const { identifier } = await addLoan();
  const { loan, primaryPerson } = await nora.query(api.loans.workspace, { loanKey: identifier });
  const { contactId } = primaryPerson!;
  const addLike = async (id: string, table: string, rows: object[]) =>
    nora.mutation(anyApi.fill!.fill!, { table, like: await nora.query(anyApi.fill!.get!, { id }), rows });

  const team = identifier.split("-")[0]!.toLowerCase();
  const numbers = Array.from({ length: 200 }, (_, index) => index + 100);
  await addLike(
    loan._id,
    "newLoans",
    numbers.map((number) => ({
      loanNumber: String(number),
      searchText: `${team}-${number} ${number} ${team}${number}`,
    })),
  );
  const search = { searchQuery: `${team}-2`, paginationOpts: { cursor: null, numItems: 200 } };
  expect((await nora.query(api.loans.search, search)).page).toHaveLength(100);

  const lower = Array.from({ length: 100 }, (_, index) => `6145550${String(index).padStart(3, "0")}`);
  await addLike(
    contactId,
    "contacts",
    lower.map((phone) => ({ phone: `+1${phone}` })),
  );
  expect(await nora.query(api.contacts.search, { query: "614-555" })).toMatchObject([{ _id: contactId }]);
  const byPhone = { ...search, searchQuery: "(614) 555" };
  expect((await nora.query(api.loans.search, byPhone)).page).toMatchObject([{ identifier }]);

  // Together more than one call may read.
  const shared = Array.from({ length: 1500 }, () => ({ firstName: "Ada ".repeat(1500) }));
  for (let list = 0; list < 2; list++) await addLike(contactId, "contacts", shared);
  expect(await nora.query(api.contacts.getMessagingContact, { contactId })).toMatchObject({
    fullName: "Ada Thornquist",
  });
  await deployment.close();
});
