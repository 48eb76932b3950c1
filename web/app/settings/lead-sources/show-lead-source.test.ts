import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import { expect, test } from "vitest";
import { QueryStore } from "@/testing/query-store";
import { showNewSource, showSourceChange } from "./show-lead-source";
import { lastThirtyDays, rangeOf } from "./source/export-dates";
import { showNewExport } from "./source/show-new-export";

test("new and changed sources are shown as they will be stored", async () => {
  const nora = (await addOrganization(startBackend(), "one", { Nora: "manager" })).as("Nora");
  const list = () => nora.query(api.leadProviders.list, {});
  const getBySlug = () => nora.query(api.leadProviders.getBySlug, { slug: "website" });
  const before = await getBySlug();
  const store = new QueryStore()
    .add(api.leadProviders.list, {}, await list())
    .add(api.leadProviders.getBySlug, { slug: "website" }, before);

  const change = { id: before.leadProvider._id, update: { percent: 29, dedupeEmail: true } };
  showSourceChange(store, change);
  await nora.mutation(api.leadProviders.update, change);
  const { leadProvider } = await getBySlug();
  const shown = store.getQuery(api.leadProviders.getBySlug, { slug: "website" });
  expect({ ...shown?.leadProvider, updatedAt: 0 }).toEqual({ ...leadProvider, updatedAt: 0 });

  const source = { name: "Acme", slug: "acme", color: "pink" as const };
  showNewSource(store, source);
  showNewSource(store, source);
  await nora.mutation(api.leadProviders.create, source);
  const plain = (rows: Awaited<ReturnType<typeof list>> | undefined) =>
    rows?.map((row) => ({ ...row, _id: "", _creationTime: 0, orgId: "", updatedAt: 0 }));
  expect(plain(store.getQuery(api.leadProviders.list, {}))).toEqual(plain(await list()));
  await expect(nora.mutation(api.leadProviders.create, source)).rejects.toThrow("This slug is already in use.");
});

test("a new export stands first among the ten of its source", () => {
  const rows = Array.from({ length: 10 }, (_, index) => ({ _id: index }));
  const store = new QueryStore()
    .add(api.leadExports.listRecent, { leadProviderSlug: "acme" }, rows)
    .add(api.leadExports.listRecent, { leadProviderSlug: "website" }, rows);
  showNewExport(store, "acme", { startDate: 1, endDate: 2, leadProviderId: "s" as never, orgId: "o" as never });
  const shown = store.getQuery(api.leadExports.listRecent, { leadProviderSlug: "acme" });
  expect(shown).toHaveLength(10);
  expect(shown![0]).toMatchObject({ startDate: 1, rowCount: 0, status: "pending" });
  expect(store.getQuery(api.leadExports.listRecent, { leadProviderSlug: "website" })).toBe(rows);
});

test("exports take whole days of this place", () => {
  const dates = lastThirtyDays(new Date(2026, 2, 15, 23, 30));
  expect(dates).toEqual({ startDate: "2026-02-13", endDate: "2026-03-15" });
  const { startDate, endDate } = rangeOf(dates);
  expect([new Date(startDate), new Date(endDate)]).toEqual([
    new Date(2026, 1, 13),
    new Date(2026, 2, 15, 23, 59, 59, 999),
  ]);
});
