import type { FunctionArgs } from "convex/server";
import { expect, test } from "vitest";
import { api } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";

test("the log names what was changed, with the value before and after", async () => {
  const company = await addOrganization(startBackend(), "one", { Nora: "admin" });
  const nora = company.as("Nora");
  const { scenarioId, personIds, _id: loanId } = await company.addLoan();
  const loanKey = `${company.team.identifier}-1`;
  const investorProductIds = ["newrez:cf30"];
  await nora.mutation(api.productPricing.save, { name: "30 Year Fixed", investorProductIds, enabled: true });
  const [product] = await nora.query(api.internalProducts.list, {});
  const terms = (update: FunctionArgs<typeof api.loanScenarios.update>["update"]) =>
    nora.mutation(api.loanScenarios.update, { scenarioId, update });
  const price = (update: FunctionArgs<typeof api.loanScenarioPricing.update>["update"]) =>
    nora.mutation(api.loanScenarioPricing.update, { scenarioId, update });

  await price({ collectedPointsPercent: 1.5 });
  await price({ lenderCreditAmountCents: 250_040 });
  await terms({ qualification: { activeGse: "du", creditScore: { kind: "manual", value: 700, reason: "Told" } } });
  await terms({ internalProductId: product!.id });
  await nora.mutation(api.loanEscrow.update, { loanId, scenarioId, update: { escrowElection: "none" } });
  await nora.mutation(api.loanEscrow.update, { loanId, update: { annualPropertyTaxAmountCents: 480_000 } });
  await nora.mutation(api.loanPeople.update, {
    personId: personIds[0]!,
    update: {},
    declarations: { bankruptcyIndicator: true },
  });
  await nora.mutation(api.loanScenarioPricing.answer, {
    scenarioId,
    key: "catalog:firstTimeBuyer",
    value: { type: "boolean", value: true },
  });

  const { page } = await nora.query(api.loanActivities.list, {
    loanKey,
    paginationOpts: { cursor: null, numItems: 20 },
  });
  const told = page
    .toReversed()
    .flatMap(({ event }) =>
      "changes" in event ? event.changes.map(({ path, before, after }) => [path.join(" "), before, after]) : [],
    );
  expect(told).toEqual([
    ["Collected Points", undefined, "1.5%"],
    ["Lender Credit", undefined, "$2,500.40"],
    ["Credit Score", undefined, 700],
    ["Product", undefined, "30 Year Fixed"],
    ["Escrow", "Taxes and insurance", "Nothing"],
    ["Annual Property Taxes", undefined, "$4,800"],
    ["Bankruptcy", undefined, "Yes"],
    ["First Time Buyer", undefined, "Yes"],
  ]);
});
