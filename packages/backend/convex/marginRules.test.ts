import type { FunctionArgs } from "convex/server";
import { expect, test } from "vitest";
import { api } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";

type Rule = FunctionArgs<typeof api.marginRules.insert>;

const rule = (title: string, loanOfficerVisibility: Rule["action"]["loanOfficerVisibility"]): Rule => ({
  title,
  enabled: true,
  action: { type: "worsen", amount: 1, unit: "points", includeInMarginCaps: true, loanOfficerVisibility },
  conditions: [],
});

async function openRules() {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin", Mia: "manager", Caleb: "loan_officer" });
  const nora = company.as("Nora");
  await nora.mutation(api.marginRules.insert, rule("Branch Margin", "include_in_base_price"));
  await nora.mutation(api.marginRules.insert, rule(" Texas (all) ", "display_as_adjustment"));
  const list = async (name: "Nora" | "Mia" | "Caleb", searchQuery?: string) => {
    const paginationOpts = { cursor: null, numItems: 20 };
    return (await company.as(name).query(api.marginRules.list, { paginationOpts, searchQuery })).page;
  };
  return { company, nora, list };
}

test("only administrators learn of a margin in the base price, however they look for it", async () => {
  const { list } = await openRules();
  expect((await list("Nora")).map(({ title }) => title)).toEqual(["Texas (all)", "Branch Margin"]);
  for (const name of ["Mia", "Caleb"] as const) {
    expect((await list(name)).map(({ title }) => title)).toEqual(["Texas (all)"]);
    expect(await list(name, "branch")).toEqual([]);
    expect(await list(name, "(ALL")).toHaveLength(1);
  }
});

test("an edit keeps title and switch, and the switch keeps the rule; what can't be priced is refused", async () => {
  const { company, nora, list } = await openRules();
  const [texas] = await list("Nora");
  const id = texas!._id;
  const conditions: Rule["conditions"] = [{ type: "comparison", field: "property.state", operator: "eq", value: "tx" }];
  await nora.mutation(api.marginRules.update, { id, update: { enabled: false } });
  await nora.mutation(api.marginRules.update, {
    id,
    update: { action: { ...texas!.action, type: "improve", amount: 0 }, conditions },
  });
  const changed = { ...texas!, enabled: false, action: { ...texas!.action, type: "improve", amount: 0 }, conditions };
  expect((await list("Nora"))[0]).toEqual(changed);

  const between = { type: "comparison", field: "loan.amount", operator: "between", value: [1] } as const;
  const refused = [
    { update: { action: { ...texas!.action, amount: -1 }, conditions }, message: "zero or more" },
    { update: { action: { ...texas!.action, amount: Number.NaN }, conditions }, message: "zero or more" },
    { update: { action: texas!.action, conditions: [{ ...between, value: [1] }] }, message: "inclusive range" },
  ];
  for (const { update, message } of refused)
    await expect(nora.mutation(api.marginRules.update, { id, update })).rejects.toThrow(message);
  await expect(company.as("Mia").mutation(api.marginRules.update, { id, update: { enabled: true } })).rejects.toThrow(
    "permission",
  );
  expect((await list("Nora"))[0]).toEqual(changed);
});
