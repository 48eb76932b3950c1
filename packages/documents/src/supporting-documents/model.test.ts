import { expect, test } from "vitest";
import { paystubDisplayName } from "./display-name";
import { SUPPORTING_DOCUMENT } from "./model";

test("each kind has its fields, each with a name of its own and a sentence", () => {
  const kinds = Object.values(SUPPORTING_DOCUMENT);
  expect(kinds.map((kind) => kind.fields.length)).toEqual([7, 3, 7, 7, 25, 0, 3, 7, 3, 16, 0, 10, 7, 15, 2, 1]);
  for (const { fields } of kinds) {
    expect(new Set(fields.map((field) => field.key)).size).toBe(fields.length);
    for (const field of fields) expect(field.description).toMatch(/^[A-Z].*\.$/);
  }
});

test.each<[unknown, unknown, string | undefined]>([
  ["  Acme ", "2024-03-05", "Acme - 3/5"],
  ["Acme", undefined, "Acme - Paystub"],
  [undefined, "2024-3-5T23:59:00-05:00", "Paystub - 3/5"],
  ["Acme", "03/05/2024", "Acme - 3/5"],
  ["Acme", "3-5", "Acme - 3/5"],
  ["Acme", Date.UTC(2024, 2, 5), "Acme - 3/5"],
  ["Acme", "soon", "Acme - Paystub"],
  ["Acme", true, "Acme - Paystub"],
  ["  ", "", undefined],
])("a pay stub of %o paid on %o is shown as %o", (employer_name, pay_date, name) => {
  expect(paystubDisplayName({ employer_name, pay_date })).toBe(name);
});
