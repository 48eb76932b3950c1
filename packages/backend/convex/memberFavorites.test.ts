import { expect, test } from "vitest";
import { api } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";

test("a star taken back before its row is known is gone, a colleague's stays", async () => {
  const company = await addOrganization(startBackend(), "coo", { Nora: "admin", Caleb: "admin" });
  const { _id: appId, identifier: appIdentifier } = await company.addLoan();
  const [nora, caleb] = [company.as("Nora"), company.as("Caleb")];
  for (const member of [nora, caleb]) await member.mutation(api.memberFavorites.insert, { appId, appIdentifier });
  await nora.mutation(api.memberFavorites.remove, { id: "pending", appId });
  const stars = [nora, caleb].map((member) => member.query(api.memberFavorites.listMine, {}));
  expect(await Promise.all(stars)).toMatchObject([[], [{ appId }]]);
});
