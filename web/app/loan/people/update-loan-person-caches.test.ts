import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import { expect, test } from "vitest";
import { QueryStore } from "@/testing/query-store";
import { updateLoanPersonCaches } from "./update-loan-person-caches";

test("a Social Security number shows at once as it will be stored, also the first one", async () => {
  const company = await addOrganization(startBackend(), "coo", { Nora: "admin" });
  const { identifier: loanKey } = await company.addLoan({ officer: "Nora" });
  const nora = company.as("Nora");
  const [person] = (await nora.query(api.loans.workspace, { loanKey })).people;
  const route = { loanKey, personId: person!._id };
  for (const value of ["1", "123-45-6789", ""]) {
    const store = new QueryStore().add(api.loanPeople.get, route, await nora.query(api.loanPeople.get, route));
    const edit = { personId: person!._id, update: { taxpayerIdentifier: { type: "SSN" as const, value } } };
    updateLoanPersonCaches(store, edit);
    await nora.mutation(api.loanPeople.update, edit);
    const { taxpayerIdentifier } = await nora.query(api.loanPeople.get, route);
    expect(store.getQuery(api.loanPeople.get, route)?.taxpayerIdentifier).toEqual(taxpayerIdentifier);
  }
});
