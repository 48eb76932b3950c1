import { parseLoanKey } from "@velto/loan/loan-key";
import { afterEach, expect, test, vi } from "vitest";
import { api } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";

afterEach(() => vi.useRealTimers());

test("a property's address, class and costs keep the rest of the loan right", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin" });
  const { identifier: loanKey, _id: loanId, propertyId } = await company.addLoan({ officer: "Nora" });
  const nora = company.as("Nora");
  const id = propertyId;
  // Sends a change as the page does, with the value that it showed before.
  const change = async (update: object) => {
    const home = (await nora.query(api.loanProperties.list, parseLoanKey(loanKey)!)).find(({ _id }) => _id === id)!;
    const fields = Object.keys(update).map((field) => [field, home[field as keyof typeof home] ?? null]);
    return nora.mutation(api.loanProperties.update, { id, update, seen: { fields: Object.fromEntries(fields) } });
  };
  const stored = () => backend.run(async (ctx) => ({ loan: await ctx.db.get(loanId), home: await ctx.db.get(id) }));

  await change({ state: "va", county: "HENRICO COUNTY", annualPropertyTaxes: 1234.565, annualHoi: 900 });
  expect(await stored()).toMatchObject({
    loan: { housingCosts: { annualPropertyTaxAmountCents: 123457, annualInsuranceAmountCents: 90000 } },
    home: { county: "HENRICO COUNTY", annualPropertyTaxes: 1234.57, annualHoi: 900 },
  });

  await nora.mutation(api.propertyTaxConvex.kickoffGetPropertyTax, { loanKey });
  await change({ city: "Houston", state: "tx", zip: "77002-1234" });
  const moved = await stored();
  expect(moved.loan).toMatchObject({ subjectPropertyState: "tx" });
  const { loan: shown } = await nora.query(api.loanEscrow.get, { loanKey });
  expect(shown.propertyTaxAutomation).toMatchObject({ status: "cancelled" });
  // There is a Houston County in Texas, and the town of that name lies elsewhere.
  expect([moved.home?.county, moved.home?.zip]).toEqual(["HARRIS COUNTY", "770021234"]);

  await change({ city: "Richmond", state: "va" });
  expect((await stored()).home?.county, "with the ZIP code of another state").toBeUndefined();
  await change({ zip: "23219" });
  await change({ propertyType: "multiUnit" });
  expect((await stored()).home?.classification, "until somebody says how many").toEqual({ type: "multiUnit" });
  await expect(change({ unitCount: 5 })).rejects.toThrow("Choose two, three or four units.");
  await change({ unitCount: 3 });
  expect((await stored()).home).toMatchObject({ county: "RICHMOND CITY", classification: { unitCount: 3 } });

  await change({ county: "HENRICO COUNTY", state: "va" });
  await change({ streetAddress: "43 Ninth Street" });
  expect((await stored()).home).toMatchObject({ streetAddress: "43 Ninth Street", county: "HENRICO COUNTY" });

  const installment = { id: "1", amountCents: 50000 };
  await nora.mutation(api.loanEscrow.update, { loanId, update: { taxInstallment: installment } });
  expect((await stored()).home?.annualPropertyTaxes).toBe(500);
  await expect(change({ annualPropertyTaxes: 1 })).rejects.toThrow("Edit the tax installments");
  await expect(change({ estimatedValue: -1 })).rejects.toThrow("zero or more");
  await expect(nora.mutation(api.loanProperties.remove, { id })).rejects.toThrow("subject property can't be removed");
  const { scenarioId } = await company.addLoan();
  const waive = nora.mutation(api.loanEscrow.update, { loanId, scenarioId, update: { escrowElection: "none" } });
  await expect(waive, "with the scenario of another loan").rejects.toThrow("Choose one of the loan's scenarios first.");
});

test("which tax bills fall due at the closing is settled by the day where the home is", async () => {
  // Still the first of July in Texas: the closing is expected for 15 August, and what is due by 14 October is paid there.
  vi.useFakeTimers({ now: Date.parse("2026-07-02T03:00:00Z") });
  const company = await addOrganization(startBackend(), "coo", { Nora: "admin" });
  const property = { streetAddress: "1 Main St", city: "Houston", state: "tx", zip: "77002" };
  const { identifier: loanKey, _id: loanId } = await company.addLoan({ property });
  const nora = company.as("Nora");
  for (const [id, dueDate] of [
    ["1", "2026-10-14"],
    ["2", "2026-10-15"],
  ] as const)
    await nora.mutation(api.loanEscrow.update, {
      loanId,
      update: { taxInstallment: { id, amountCents: 100_000, dueDate, create: true } },
    });
  expect(await nora.query(api.loanFees.derived, { loanKey })).toMatchObject({ prepaidTaxAmountCents: 100_000 });
});

test("no amount of the loan file is negative or endless", async () => {
  const company = await addOrganization(startBackend(), "coo", { Nora: "admin" });
  const { _id: loanId } = await company.addLoan({ officer: "Nora" });
  const nora = company.as("Nora");
  const place = { streetAddress: "1 Fernhill Ave", city: "Akron", zip: "44313" };
  const holder = { holderName: "Harborlight" };
  for (const amount of [-1, 1e15, Number.NaN, Number.POSITIVE_INFINITY]) {
    const outcomes = await Promise.allSettled([
      nora.mutation(api.loanProperties.insert, { loanId, property: { ...place, estimatedValue: amount } }),
      nora.mutation(api.loanAssets.insert, {
        loanId,
        borrowerIds: [],
        asset: { ...holder, type: "Stock", isVerified: false, amount },
      }),
      nora.mutation(api.loanLiabilities.insert, {
        loanId,
        borrowerIds: [],
        liability: { ...holder, type: "Revolving", balance: amount },
      }),
    ]);
    expect(outcomes.map(({ status }) => status)).toEqual(["rejected", "rejected", "rejected"]);
  }
});

test("the home and the active scenario have one occupancy", async () => {
  const company = await addOrganization(startBackend(), "coo", { Nora: "admin" });
  const {
    identifier: loanKey,
    propertyId,
    scenarioId,
  } = await company.addLoan({
    property: { streetAddress: "1 Elm St", city: "Salem", state: "or", zip: "97301", usageType: "SecondHome" },
  });
  const nora = company.as("Nora");
  const stored = async () => {
    const { loan } = await nora.query(api.loans.workspace, { loanKey });
    return [loan.subjectProperty?.usageType, loan.activeScenario?.proposedPropertyUsageType?.value];
  };
  expect(await stored()).toEqual(["SecondHome", "SecondHome"]);
  const copyId = await nora.mutation(api.loanScenarios.copy, { scenarioId, name: "Rented" });
  const update = { proposedPropertyUsageType: { value: "Investment" as const } };
  await nora.mutation(api.loanScenarios.update, { scenarioId: copyId, update });
  expect(await stored()).toEqual(["SecondHome", "SecondHome"]);
  await nora.mutation(api.loanScenarios.activate, { scenarioId: copyId });
  expect(await stored()).toEqual(["Investment", "Investment"]);
  await nora.mutation(api.loanProperties.update, { id: propertyId, update: { usageType: "PrimaryResidence" } });
  expect(await stored()).toEqual(["PrimaryResidence", "PrimaryResidence"]);
  await nora.mutation(api.loanScenarios.update, { scenarioId: copyId, update });
  expect(await stored()).toEqual(["Investment", "Investment"]);
});
