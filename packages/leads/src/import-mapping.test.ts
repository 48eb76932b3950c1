/*
 * Pins down how the cells of a lead file become values of a lead, and when a row has enough to be
 * imported. The long table sends cells through applyMappingToRow for one field at a time, with the
 * transforms a mapping may carry; the later tests cover whole rows with buildMappedRow and the
 * check of required values. In the expected results, unreadable amounts and dates become empty,
 * while a phone number or choice that isn't recognised stays as text.
 */
import { expect, test } from "vitest";
import { VELTO_FIELDS } from "./import-fields";
import { applyMappingToRow, buildMappedRow, hasRequiredImportValues, type MappingTransform } from "./import-mapping";

/**
 * The `!` holds as long as the tests name real fields; a misspelt name gives undefined.
 */
const fieldOf = (name: string) => VELTO_FIELDS.find((field) => field.name === name)!;

const mapped = (name: string, cells: string[], ...transforms: MappingTransform[]) => {
  // Columns are called "0", "1" and so on. Object.keys lists such keys in rising order, so the
  // cells stay in the order given.
  const row = Object.fromEntries(cells.map((cell, index) => [String(index), cell]));
  return applyMappingToRow({ field: fieldOf(name), sourceColumns: Object.keys(row), transforms }, row);
};

const CITY = "subjectProperty.city";
/**
 * The known pair and the default are there each time, so that only `unknown` decides what becomes
 * of "Gold Plan". " y " must still find "Y", despite blanks and case.
 */
const yesNo = (unknown: "passthrough" | "null" | "default"): MappingTransform => ({
  type: "enumMap",
  default: "Other",
  map: [{ from: "Y", to: "Yes" }],
  unknown,
});

// Cases with an empty list of transforms show what a field does by itself, such as putting +1
// before a phone number. A default fills in where no column is mapped, but two blank cells with
// coalesce after it stay empty. The date 31048 is a spreadsheet's count of days from 1899-12-30,
// which makes 1985-01-01; in 25.12.65 the first part is above 12, so it must be the day.
test.each<[name: string, cells: string[], transforms: MappingTransform[], result: string | number]>([
  [CITY, ["  ", " Columbus "], [], "Columbus"],
  [CITY, [" 12 Main St ", "", "Unit 4"], [{ type: "concat", separator: ", " }], "12 Main St, Unit 4"],
  [CITY, ["", ""], [{ type: "defaultValue", value: "Web" }, { type: "coalesce" }], ""],
  [CITY, [], [{ type: "defaultValue", value: "Web" }], "Web"],
  [CITY, ["Gold Plan"], [yesNo("passthrough")], "Gold Plan"],
  [CITY, ["Gold Plan"], [yesNo("null")], ""],
  [CITY, ["Gold Plan"], [yesNo("default")], "Other"],
  [CITY, [" y "], [yesNo("default")], "Yes"],
  ["primaryBorrower.firstName", ["Mary Ann  Smith"], [{ type: "splitName" }], "Mary"],
  ["primaryBorrower.lastName", ["Mary Ann  Smith"], [{ type: "splitName" }], "Ann Smith"],
  ["primaryBorrower.lastName", ["Cher"], [{ type: "splitName" }], ""],
  ["primaryBorrower.firstName", ["Smith, John"], [{ type: "splitName" }], "John"],
  ["primaryBorrower.lastName", ["John Smith, Jr."], [{ type: "splitName" }], "Smith, Jr."],
  ["primaryBorrower.firstName", ["Smith, John, Jr."], [{ type: "splitName" }], "John"],
  ["primaryBorrower.lastName", ["Smith, John, Jr."], [{ type: "splitName" }], "Smith, Jr."],
  ["primaryBorrower.firstName", ["Smith, John & Mary"], [{ type: "splitName" }], "John & Mary"],
  ["primaryBorrower.lastName", ["John and Mary Smith"], [{ type: "splitName" }], "Smith"],
  ["primaryBorrower.firstName", ["Mr. John Smith"], [{ type: "splitName" }], "John"],
  ["primaryBorrower.lastName", ["Mr. and Mrs. Smith"], [{ type: "splitName" }], "Smith"],
  ["primaryBorrower.lastName", ["Ana de la Cruz"], [{ type: "splitName" }], "de la Cruz"],
  ["primaryBorrower.phone", ["(614) 555-0123"], [], "+16145550123"],
  ["primaryBorrower.phone", ["n/a"], [{ type: "phoneNormalize" }], "n/a"],
  ["primaryBorrower.phone", ["6145550123.0"], [], "+16145550123"],
  ["primaryBorrower.phone", ["614-555-0123 / 614-555-0124"], [], "+16145550123"],
  ["primaryBorrower.phone", ["6.14555E+09"], [], "6.14555E+09"],
  ["primaryBorrower.ssn", ["912-45-6001"], [], "912456001"],
  ["primaryBorrower.ssn", ["9.124560E+08"], [], ""],
  ["subjectProperty.zip", ["2138"], [], "02138"],
  ["subjectProperty.zip", ["21381234"], [], "021381234"],
  ["subjectProperty.zip", ["43215-1234"], [], "43215-1234"],
  ["subjectProperty.state", ["TX"], [], "tx"],
  ["subjectProperty.state", [" new york "], [], "ny"],
  ["subjectProperty.state", ["Tex."], [], "tex."],
  ["loanSetup.refiOrPurchase", ["Cash-Out Refinance"], [], "refiCashOut"],
  ["loanSetup.refiOrPurchase", ["No Cash-Out Refinance"], [], "refi"],
  ["loanSetup.refiOrPurchase", ["Home Equity"], [], "home equity"],
  ["loanSetup.occupancy", ["Non-Owner Occupied"], [], "investment"],
  ["loanSetup.occupancy", ["Rental"], [], "investment"],
  ["loanSetup.programProvider", ["VA"], [], "va"],
  ["loanSetup.programProvider", ["VA Loan"], [], "va loan"],
  ["loanSetup.programProvider", ["Nonconforming"], [], "conventional"],
  ["subjectProperty.type", ["Multi-Family (2-4 Units)"], [], "MultifamilyMoreThanFourUnits"],
  ["subjectProperty.type", ["Condo in a townhouse complex"], [], "Condominium"],
  ["subjectProperty.type", ["TwoToFourUnitProperty"], [], "TwoToFourUnitProperty"],
  ["loanSetup.loanAmount", ["$ 350,000.50"], [{ type: "numberParse" }], 350_000.5],
  ["loanSetup.loanAmount", ["$1.005K"], [], 1005],
  ["loanSetup.loanAmount", ["USD 1.2 m"], [], 1_200_000],
  ["loanSetup.loanAmount", ["250k-300k"], [], ""],
  // A blank amount is none; a comma that parts no thousands makes no number ten times as large.
  ["loanSetup.loanAmount", [" "], [], ""],
  ["loanSetup.loanAmount", ["3,50"], [], ""],
  ["loanSetup.loanAmount", ["1.234,56"], [], ""],
  ["loanSetup.termInMonths", ["30 yr fixed"], [], 360],
  ["loanSetup.termInMonths", ["180 months"], [], 180],
  ["loanSetup.termInMonths", ["15"], [], 180],
  ["loanSetup.termInMonths", ["240"], [], 240],
  ["primaryBorrower.dob", ["1/5/1980"], [], "1980-01-05"],
  ["primaryBorrower.dob", ["25.12.65"], [], "1965-12-25"],
  ["primaryBorrower.dob", ["5 January 1980"], [], "1980-01-05"],
  ["primaryBorrower.dob", ["Jan 5, 1980"], [{ type: "dateParse" }], "1980-01-05"],
  ["primaryBorrower.dob", ["1980-01-05T00:00:00Z"], [], "1980-01-05"],
  ["primaryBorrower.dob", ["19611203"], [], "1961-12-03"],
  ["primaryBorrower.dob", ["12031961"], [], "1961-12-03"],
  ["primaryBorrower.dob", ["2/30/1980"], [], ""],
  ["primaryBorrower.dob", ["198015"], [], ""],
  ["primaryBorrower.dob", ["31048"], [], "1985-01-01"],
])("%s of %j with %j is %j", (name, cells, transforms, result) => {
  // toBe also tells the number 360 from the text "360".
  expect(mapped(name, cells, ...transforms)).toBe(result);
});

test("takes columns by their names, whatever these are, and leaves unmapped fields out", () => {
  // JSON.parse makes __proto__ a column of the row's own; in an object literal it would set the
  // prototype instead.
  const row = JSON.parse('{"__proto__": "Columbus", "constructor": "43215"}') as Record<string, string>;
  // toString is no column of this row, but plain objects inherit a method of that name, so a
  // lookup has to ask for the row's own keys and read it as blank. The county has no source column
  // at all and gets no value, not even an empty one.
  const mappings = [
    { field: fieldOf(CITY), sourceColumns: ["__proto__"], transforms: [] },
    { field: fieldOf("subjectProperty.zip"), sourceColumns: ["toString"], transforms: [] },
    { field: fieldOf("subjectProperty.county"), sourceColumns: [], transforms: [{ type: "trim" as const }] },
  ];
  expect(buildMappedRow(mappings, row)).toEqual({ [CITY]: "Columbus", "subjectProperty.zip": "" });
});

test("needs a name, both ways to reach somebody, and an officer", () => {
  const row = {
    "primaryBorrower.firstName": "Ada",
    "primaryBorrower.lastName": "Thornquist",
    "primaryBorrower.email": "ada@example.com",
    "primaryBorrower.phone": "+16145550123",
    "app.assignedLoanOfficerId": "m1",
  };
  // Blanks one field at a time with a space instead of an empty string, so a value of mere blanks
  // must not count. The officer is asked for as well, although VELTO_FIELDS doesn't list that
  // column.
  const ready = Object.keys(row).map((name) => hasRequiredImportValues({ ...row, [name]: " " }));
  expect([hasRequiredImportValues(row), ...ready]).toEqual([true, false, false, false, false, false]);
});
