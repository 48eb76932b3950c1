import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "../../_generated/api";
import { addOrganization, startBackend } from "../fixture.support";

const NOW = Date.parse("2026-03-10T15:00:00Z");
beforeEach(() => vi.useFakeTimers({ now: NOW }));
afterEach(() => vi.useRealTimers());

test("a late deletion asks before it takes what a colleague has changed since, also with the borrower", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin", Caleb: "loan_officer" });
  const [nora, caleb] = [company.as("Nora"), company.as("Caleb")];
  const { _id: loanId, personIds } = await company.addLoan({ officer: "Caleb" });
  const [personId] = personIds;
  const asset = { holderName: "Bluestem", type: "CheckingAccount" as const, amount: 100, isVerified: false };
  const id = await caleb.mutation(api.loanAssets.insert, { loanId, borrowerIds: [personId!], asset });
  const lost = { fields: { changesUntil: NOW + 1000 } };
  const remains = async () => (await backend.run((ctx) => ctx.db.get(id))) !== null;

  vi.setSystemTime(NOW + 2000);
  await caleb.mutation(api.loanAssets.update, { id, update: { amount: 150 } });
  await nora.mutation(api.loanAssets.update, { id, update: { amount: 200 } });
  const question = /Bluestem: Nora changed this asset\. Delete it all the same\?/;
  await expect(caleb.mutation(api.loanAssets.remove, { id, seen: lost })).rejects.toThrow(question);
  await expect(caleb.mutation(api.loanPeople.remove, { personId: personId!, seen: lost })).rejects.toThrow(
    /Nora changed this borrower\./,
  );
  await caleb.mutation(api.loanAssets.remove, { id, seen: { ...lost, newer: "keep" } });
  expect(await remains()).toBe(true);
  // The member who changed it last knows what goes.
  await expect(nora.mutation(api.loanAssets.remove, { id, seen: lost })).rejects.toThrow(/Caleb changed/);
  await caleb.mutation(api.loanAssets.remove, { id, seen: { ...lost, newer: "replace" } });
  expect(await remains()).toBe(false);
});
