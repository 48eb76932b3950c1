import { expect, test } from "vitest";
import { zapierCreateApplicationSchema, zapierUpdateApplicationSchema } from "./lead-intake";

const borrower = { email: "ada@example.com", firstName: "Ada", lastName: "Byron", phone: "4155552671" };

function lead(changes: Record<string, object> = {}) {
  return {
    orgId: "org",
    campaign: "spring",
    application: { status: "3", ...changes.application },
    borrower: { ...borrower, nickname: "A", ...changes.borrower },
    subjectProperty: { city: "Austin", zip: "73301", ...changes.subjectProperty },
  };
}

test("repairs what a lead can do without, and keeps what it brings besides", () => {
  expect(zapierCreateApplicationSchema.parse(lead({ application: { loanAmount: "350000" } }))).toStrictEqual({
    orgId: "org",
    campaign: "spring",
    application: { status: "3", loanAmount: 0, refiOrPurchase: "refi" },
    borrower,
    subjectProperty: { city: "Austin", zip: "73301", state: "oh", streetAddress: "TBD" },
  });
});

test.each([
  ["TX", "tx"],
  ["Texas", "oh"],
  [" tx", "oh"],
  [7, "oh"],
  [null, "oh"],
  ["PR", "oh"],
  [{ toString: "tx" }, "oh"],
])("the state %j is stored as %j", (state, expected) => {
  const { subjectProperty } = zapierCreateApplicationSchema.parse(lead({ subjectProperty: { state } }));
  expect(subjectProperty.state).toBe(expected);
});

test.each<[string, object]>([
  ["application", { status: 3 }],
  ["application", { status: "17" }],
  ["application", { programProvider: "jumbo" }],
  ["application", { refiOrPurchase: "refiCashOut" }],
  ["borrower", { phone: undefined }],
  ["borrower", { email: "ada" }],
  ["coborrower", { email: "ada" }],
  ["subjectProperty", { zip: 73301 }],
])("refuses a lead whose %s has %j", (record, change) => {
  const value = { ...lead({ [record]: change }), ...(record === "coborrower" && { coborrower: change }) };
  expect(zapierCreateApplicationSchema.safeParse(value).success).toBe(false);
});

test("an update leaves absent fields absent, except the loan's purpose", () => {
  const update = { id: "app", orgId: "org", application: {}, borrower: {}, subjectProperty: {} };
  expect(zapierUpdateApplicationSchema.parse(update)).toStrictEqual({
    ...update,
    application: { refiOrPurchase: "refi" },
  });
  expect(zapierUpdateApplicationSchema.safeParse({ ...update, application: undefined }).success).toBe(false);
  const { application, subjectProperty } = zapierUpdateApplicationSchema.parse({
    ...update,
    application: { refiOrPurchase: null, loanAmount: "1" },
    subjectProperty: { state: "Texas", streetAddress: 5 },
  });
  expect(application).toStrictEqual({ refiOrPurchase: null, loanAmount: 0 });
  expect(subjectProperty).toStrictEqual({ state: "oh", streetAddress: "TBD" });
});
