import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";

const NOW = Date.parse("2026-03-10T15:00:00Z");
beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => vi.useRealTimers());

test("of two administrators' presses the last one holds, though the other arrives later", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "one", { Nora: "admin", Ada: "admin" });
  const [nora, ada] = [company.as("Nora"), company.as("Ada")];
  const sequenceId = await nora.mutation(api.outboundSequences.create, { name: "New Lead Follow-Up" });
  const choose = (who: typeof nora, isForNewLeads: boolean, at: number, newer?: "keep" | "replace") =>
    who.mutation(api.outboundSequences.setForNewLeads, {
      sequenceId,
      isForNewLeads,
      seen: { fields: { isForNewLeads: !isForNewLeads }, at: NOW + at, ...(newer && { newer }) },
    });
  const isOn = async () => (await nora.query(api.outboundSequences.get, { sequenceId }))!.isForNewLeads;

  // Nora's line breaks after her press. Ada presses twice, and ends where Nora began.
  vi.setSystemTime(NOW + 60_000);
  await choose(ada, true, 50_000);
  await choose(ada, false, 60_000);
  vi.setSystemTime(NOW + 600_000);
  const late = "New Lead Follow-Up: Enroll New Leads was switched off meanwhile.";
  await expect(choose(nora, true, 10_000)).rejects.toThrow(late);
  await choose(nora, true, 10_000, "keep");
  expect(await isOn()).toBe(false);
  await choose(nora, true, 10_000, "replace");
  expect(await isOn()).toBe(true);
  // Pressed after hers, it would be wrong to keep the older one.
  await choose(ada, false, 599_000).catch(() => undefined);
  expect(await isOn()).toBe(true);
  vi.setSystemTime(NOW + 700_000);
  await choose(ada, false, 650_000);
  expect(await isOn()).toBe(false);
});

test("a debt that a colleague counts again isn't excluded by an older press", async () => {
  const company = await addOrganization(startBackend(), "one", { Nora: "admin", Ada: "admin" });
  const { _id: loanId, scenarioId } = await company.addLoan();
  const [nora, ada] = [company.as("Nora"), company.as("Ada")];
  const liability = { holderName: "Bluestem Card", type: "Revolving" as const, monthlyPayment: 45 };
  const id = await nora.mutation(api.loanLiabilities.insert, { loanId, borrowerIds: [], liability });
  const exclude = (who: typeof nora, isExcluded: boolean, at: number) =>
    who.mutation(api.loanLiabilities.update, {
      ...{ id, scenarioId, update: { isExcluded } },
      seen: { fields: { isExcluded: !isExcluded }, at: NOW + at },
    });
  vi.setSystemTime(NOW + 600_000);
  await exclude(ada, true, 50_000);
  await exclude(ada, false, 60_000);
  await expect(exclude(nora, true, 10_000)).rejects.toThrow("Bluestem Card: Excluded was switched off meanwhile.");
  await exclude(nora, true, 70_000);
});
