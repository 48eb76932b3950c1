/*
 * Pins down how message tags are searched, formatted, filled and offered. The counts depend on the
 * field table, so adding a field or a keyword there can change the expected numbers here.
 */
import { expect, it } from "vitest";
import {
  filterTemplateTagFields,
  formatTemplateTagValue,
  getSmsTemplateFields,
  hasUnresolvedSmsTemplate,
  resolveSmsTemplate,
  smsTemplateAvailable,
} from "./template-tags";

// Blank text is trimmed to nothing, which every field contains, hence all 19. "LO" ignores case
// and matches inside words, so it also finds "loan".
it.each([
  ["  ", 19],
  ["LO", 5],
  ["co borrower", 3],
  ["email", 4],
  ["name", 12],
])("finds by %j as many fields: %i", (query, count) => {
  expect(filterTemplateTagFields(query)).toHaveLength(count);
});

it("writes values", () => {
  const amounts = [425_000, 1234.5, -20, 0].map((value) => formatTemplateTagValue(value, "currency"));
  expect(amounts).toEqual(["$425,000", "$1,235", "-$20", "$0"]);
  expect([null, "", 0, false].map((value) => formatTemplateTagValue(value, "text", "–"))).toEqual([
    "–",
    "–",
    "0",
    "false",
  ]);
  expect(formatTemplateTagValue("about 5", "currency")).toBe("about 5");
});

it("fills a text in one pass and leaves what it doesn't know", () => {
  // The first name looks like a tag and holds replacement patterns; both must come out literally.
  // The null and the array aren't plain values, so their tags stay.
  const context = {
    primaryBorrower: { contact: { firstName: "{{organization.name}} $& $1", lastName: null, email: ["a"] } },
    organization: { name: "Summit" },
    activeLoanSetup: { loanAmount: 350_000 },
  };
  const text =
    "{{primaryBorrower.firstName}}|{{primaryBorrower.lastName}}|{{primaryBorrower.email}}|{{organization.name}}|{{activeLoanSetup.loanAmount}}|{{other}}|{{organization.name}}";
  expect(resolveSmsTemplate(text, context)).toBe(
    "{{organization.name}} $& $1|{{primaryBorrower.lastName}}|{{primaryBorrower.email}}|Summit|$350,000|{{other}}|Summit",
  );
});

it.each([
  ["{{anything at all}}", true],
  ["{{}}", false],
  ["{one} {two}", false],
  ["{{a{b}}", false],
])("sees a tag in %j: %s", (text, isOpen) => {
  expect(hasUnresolvedSmsTemplate(text)).toBe(isOpen);
});

it("offers what the conversation can fill", () => {
  const ofContact = getSmsTemplateFields(false);
  expect(ofContact.map(({ group }) => group)).toEqual([...Array.from({ length: 5 }, () => "Borrower"), "Organization"]);
  // All 19 fields less the three of the email sender.
  expect(getSmsTemplateFields(true)).toHaveLength(16);
  expect(getSmsTemplateFields(false, false)).toHaveLength(1);
  // A known field that isn't offered blocks the text; an unknown tag doesn't.
  expect(smsTemplateAvailable("{{activeLoanSetup.loanAmount}}", ofContact)).toBe(false);
  expect(smsTemplateAvailable("{{primaryBorrower.email}} {{unknown}}", ofContact)).toBe(true);
});
