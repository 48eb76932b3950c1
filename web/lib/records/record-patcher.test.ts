import { api } from "@velto/backend/convex/_generated/api";
import { expect, test } from "vitest";
import { QueryStore } from "@/testing/query-store";
import { recordPatcher, within } from "./record-patcher";

test("a record changes wherever it is shown, and nothing else is made anew", () => {
  const patch = recordPatcher<{ _id: string; name: string }>(
    within(api.loanPeople.listForLoan),
    within(api.loans.workspace, "people", "primaryPerson", "secondaryPerson", "loan.subjectProperty"),
    within(api.loans.search),
  );
  const [ann, ben] = [
    { _id: "a", name: "Ann" },
    { _id: "b", name: "Ben" },
  ];
  const here = { teamIdentifier: "LAK", loanNumber: "1" };
  const there = { teamIdentifier: "LAK", loanNumber: "2" };
  const search = { searchQuery: "", paginationOpts: { cursor: null, numItems: 5 } };
  const others = [ben];
  const loan = { _id: "l", subjectProperty: null };
  const store = new QueryStore()
    .add(api.loanPeople.listForLoan, here, [ann, ben])
    .add(api.loanPeople.listForLoan, there, others)
    .add(api.loans.workspace, { loanKey: "LAK-1" }, { people: [ann], primaryPerson: ann, secondaryPerson: null, loan })
    .add(api.loans.workspace, { loanKey: "LAK-2" }, undefined)
    .add(api.loans.search, search, { page: [ann], isDone: true });

  patch(store, "a", { name: "Anna" });
  const anna = { _id: "a", name: "Anna" };
  expect(store.getQuery(api.loanPeople.listForLoan, here)).toEqual([anna, ben]);
  expect(store.getQuery(api.loanPeople.listForLoan, there)).toBe(others);
  const workspace = store.getQuery(api.loans.workspace, { loanKey: "LAK-1" })!;
  expect(workspace).toEqual({ people: [anna], primaryPerson: anna, secondaryPerson: null, loan });
  expect(workspace.loan).toBe(loan);
  expect(store.getQuery(api.loans.search, search)).toEqual({ page: [anna], isDone: true });
  expect(ann.name).toBe("Ann");

  patch(store, "a", null);
  expect(store.getQuery(api.loanPeople.listForLoan, here)).toEqual([ben]);
  expect(store.getQuery(api.loans.workspace, { loanKey: "LAK-1" })).toMatchObject({ people: [], primaryPerson: null });
});
