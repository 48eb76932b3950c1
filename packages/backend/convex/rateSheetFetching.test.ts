import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("requests for one investor share a fetch, and a failed one leaves the old sheet", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin" });
  const nora = company.as("Nora");
  const refresh = async (lenderNmlsId: string) =>
    (await nora.mutation(api.rateSheetFetching.kickoffManualRateSheetFetch, { lenderNmlsId, lenderName: "" }))
      .workflowId;
  const statusOf = (workflowId: string) => nora.query(api.rateSheetFetching.getWorkflowStatus, { workflowId });

  const fetches = [await refresh("3038"), await refresh("3038"), await refresh("417490")];
  expect(await statusOf(fetches[0]!)).toEqual({ status: "running" });
  vi.advanceTimersByTime(1000);
  await backend.finishInProgressScheduledFunctions();
  expect(await Promise.all(fetches.map(statusOf))).toEqual([
    { status: "done" },
    { status: "done" },
    { status: "error", error: "The rate sheet service can't be reached." },
  ]);
  const sheets = await backend.run((ctx) => ctx.db.query("investorRateSheets").collect());
  expect(sheets).toMatchObject([{ investorNmlsId: "3038" }]);
  expect(await nora.query(api.investorRateSheets.latest, { investorNmlsId: "3038" })).toMatchObject({
    fileName: expect.stringContaining("sample data") as string,
    downloadUrl: expect.stringContaining("http") as string,
  });
});

test("an investor brings its rates when it is enabled", async () => {
  const backend = startBackend();
  const nora = (await addOrganization(backend, "coo", { Nora: "admin" })).as("Nora");
  const enable = async (enabled: boolean) => {
    await nora.mutation(api.orgInvestors.add, { nmlsId: "3038" });
    await nora.mutation(api.orgInvestors.update, { nmlsId: "3038", update: { enabled } });
    for (let job = 0; job < 2; job += 1) {
      vi.advanceTimersByTime(1000);
      await backend.finishInProgressScheduledFunctions();
    }
    return backend.run((ctx) => ctx.db.query("investorRateSheets").collect());
  };
  expect(await enable(false)).toEqual([]);
  const sheets = await enable(true);
  expect(sheets).toMatchObject([{ investorNmlsId: "3038" }]);
  expect(await enable(true), "the sheet that is there").toEqual(sheets);
});

test("a fetch that a restart cut off ends for all who wait, and the next request asks anew", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin" });
  const nora = company.as("Nora");
  const lender = { lenderNmlsId: "3038", lenderName: "" };
  const refresh = () => nora.mutation(api.rateSheetFetching.kickoffManualRateSheetFetch, lender);
  const statusOf = async ({ workflowId }: { workflowId: string }) =>
    (await nora.query(api.rateSheetFetching.getWorkflowStatus, { workflowId }))?.status;

  const first = await refresh();
  await backend.run(async (ctx) => {
    const jobs = await ctx.db.system.query("_scheduled_functions").collect();
    await ctx.scheduler.cancel(jobs.find(({ name }) => name.includes("fetchSheet"))!._id);
  });
  vi.advanceTimersByTime(100_000);
  const joined = await refresh();
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  expect([await statusOf(first), await statusOf(joined)]).toEqual(["error", "error"]);

  const next = await refresh();
  vi.advanceTimersByTime(1000);
  await backend.finishInProgressScheduledFunctions();
  expect(await statusOf(next)).toBe("done");
});

test("two who replace the same agreement don't leave two", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin" });
  const nora = company.as("Nora");
  const terms = {
    investorNmlsId: "3038",
    compensation: 1.25,
    states: { tx: true },
    applyForPurchase: true,
    applyForRefinance: true,
    effectiveDate: new Date().toISOString(),
  };
  const first = await nora.mutation(api.brokerCompensations.insert, terms);
  const replace = () => nora.mutation(api.brokerCompensations.insert, { ...terms, compensation: 2, replacesId: first });
  await replace();
  await expect(replace()).rejects.toThrow("already replaced");
  const list = (viewArchived: boolean) =>
    nora.query(api.brokerCompensations.listForInvestor, { investorNmlsId: "3038", viewArchived });
  expect((await list(false)).map(({ compensation }) => compensation)).toEqual([2]);
  expect((await list(true)).map(({ compensation }) => compensation)).toEqual([1.25]);
});
