import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import { expect, test } from "vitest";
import { withdrawnProduct } from "./withdrawn-product";

test("a loan says the same of its product, be it offered or archived", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "one", { Nora: "admin" });
  const nora = company.as("Nora");
  const investorProductIds = ["uwm:conf-conv-21-30-year"];
  const id = await nora.mutation(api.productPricing.save, { name: "Fixed", investorProductIds, enabled: true });
  const { scenarioId } = await company.addLoan({ scenario: { purpose: { kind: "purchase" } } });
  await nora.mutation(api.loanScenarios.update, { scenarioId, update: { internalProductId: id } });

  const compare = async () => {
    const [offered] = await nora.query(api.loanScenarioPricing.products, { scenarioId });
    const { market } = await nora.query(api.loanScenarioPricing.get, { scenarioId });
    expect(offered).toMatchObject(withdrawnProduct(id, market)!);
    return offered;
  };
  expect((await compare())?.reasons).toHaveLength(1);
  await backend.run((ctx) => ctx.db.insert("orgInvestors", { orgId: company.orgId, nmlsId: "3038", enabled: true }));
  expect((await compare())?.needsSetup).toBe(true);
});
