import type { Id } from "@velto/backend/convex/_generated/dataModel";
import { expect, test } from "vitest";
import { type CreditOptions, orderState, type PullCreditValues } from "./pull-credit-form";

const [ada, leo] = ["ada", "leo"] as Id<"loanPeople">[] as [Id<"loanPeople">, Id<"loanPeople">];
const MISSING = "Add each borrower's Social Security number & date of birth.";
const uncertain = { pending: true, uncertain: true, canRecover: true, canAcknowledge: true };

test.each<[string, Partial<CreditOptions>, Partial<PullCreditValues>, boolean, string | undefined]>([
  ["the two are complete", {}, {}, true, undefined],
  ["one of the two lacks a number", { incompleteBorrowerIds: [leo] }, {}, false, MISSING],
  ["somebody else lacks a number", { incompleteBorrowerIds: [leo] }, { borrowerIds: [ada] }, true, undefined],
  ["it is a reissue", { incompleteBorrowerIds: [ada, leo] }, { requestType: "reissue" }, true, undefined],
  ["there is no borrower", { unavailableReason: "Add one." }, {}, false, "Add one."],
  ["the login is missing", { providers: [{ slug: "a", unavailableReason: "Log in." }] }, {}, false, "Log in."],
  ["nobody has chosen among agencies", { providers: [{ slug: "a" }, { slug: "b" }] }, {}, false, undefined],
  ["an order is on its way", { pending: true }, { acknowledgeUnknownOutcome: true }, false, undefined],
  ["an order was lost", uncertain, {}, false, undefined],
  ["the risk of a second order is taken", uncertain, { acknowledgeUnknownOutcome: true }, true, undefined],
])("whether credit may be ordered when %s", (_, options, values, may, reason) => {
  const state = orderState(
    {
      providers: [{ slug: "a" }],
      incompleteBorrowerIds: [],
      ...{ pending: false, uncertain: false, canRecover: false, canAcknowledge: false },
      ...{ latestOrderId: null, lastReportAt: null },
      ...options,
    },
    {
      requestType: "new-report",
      borrowerIds: [ada, leo],
      creditReportIdentifier: "",
      softPull: false,
      acknowledgeUnknownOutcome: false,
      ...values,
    },
    { hasWaited: false, isRetrieving: false },
  );
  expect([state.orderFrom !== undefined, state.reason]).toEqual([may, reason]);
});
