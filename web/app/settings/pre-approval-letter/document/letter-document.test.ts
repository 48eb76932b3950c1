/*
 * Tests how a company's records become the letter's organization values and branding, and how that
 * branding shapes the first letter. The first table feeds records through
 * getOrganizationLetterDefaults and compares the full set of values. The second passes the
 * resulting branding on to startingLetter and looks at the order of blocks. The last one checks
 * only which square logo wins.
 */
import { expect, test } from "vitest";
import { startingLetter } from "./letter-document";
import { getOrganizationLetterDefaults, type LetterMarketing, type LetterOrganization } from "./organization-defaults";

/**
 * Every organization value, empty. Rows list only what differs from it, so a value that appears
 * where none is expected fails the test too.
 */
const NONE = {
  "organization.address": "",
  "organization.contact": "",
  "organization.email": "",
  "organization.name": "",
  "organization.nmls": "",
  "organization.phone": "",
  "organization.website": "",
};

// Columns are the row's title, the company's record, the marketing record and the values expected
// to be filled.
test.each<[string, LetterOrganization, LetterMarketing | null, Partial<typeof NONE>]>([
  ["a company that says nothing", {}, null, {}],
  [
    "what the company page holds",
    {
      name: "Oak",
      nmlsNumber: "77",
      address: { streetAddress: "1 Old Road", city: "Austin", state: "tx", zip: "78701" },
    },
    { supportPhoneNumber: "+15125550100", supportEmail: "hello@oak.example", domain: "oak.example" },
    {
      "organization.address": "1 Old Road · Austin, TX 78701",
      "organization.contact": "(512) 555-0100 · hello@oak.example · NMLS #77",
      "organization.email": "hello@oak.example",
      "organization.name": "Oak",
      "organization.nmls": "77",
      "organization.phone": "(512) 555-0100",
      "organization.website": "oak.example",
    },
  ],
  [
    "an emptied street stays empty; what marketing says goes first",
    {
      name: "Oak",
      address: { streetAddress: "", city: "Reno", state: "nv", zip: "" },
    },
    { displayName: "Oak Lending", supportPhoneNumber: "800", domain: "oak.test" },
    {
      "organization.address": "Reno, NV",
      "organization.contact": "800",
      "organization.name": "Oak Lending",
      "organization.phone": "800",
      "organization.website": "oak.test",
    },
  ],
  [
    "the business's details where the company's page has none",
    {
      address: { streetAddress: "" },
      businessInfo: {
        street: "9 Hill St",
        city: "Reno",
        region: "NV",
        phone_number: "+15125550100",
        email: "a@b.example",
      },
    },
    { customDomain: "own.example", domain: "oak.example" },
    {
      "organization.address": "Reno, NV",
      "organization.contact": "(512) 555-0100 · a@b.example",
      "organization.email": "a@b.example",
      "organization.phone": "(512) 555-0100",
      "organization.website": "own.example",
    },
  ],
  ["a ZIP alone", { address: { zip: "78701" } }, null, { "organization.address": "78701" }],
])("%s", (_, organization, marketing, values) => {
  // The logos are empty here because only the values are compared.
  expect(getOrganizationLetterDefaults(organization, marketing, {}).values).toEqual({ ...NONE, ...values });
});

// The first row has both logos, which shows that the wordmark wins over the square one.
test.each([
  ["Wordmark", { square: "s", wordmark: "w" }, {}],
  ["SquareLogo", { square: null, wordmark: null }, { imageUrl: "i" }],
  ["Letterhead", { square: null, wordmark: null }, {}],
])("a letter begins with %s", (type, logos, organization) => {
  const { branding } = getOrganizationLetterDefaults(organization, null, logos);
  const { content } = startingLetter(branding);
  // Without a logo the first block is the letterhead itself, not an empty logo block.
  expect(content[0]?.type).toBe(type);
  // Counting from the end skips a logo block, so the same nine ids must follow in all three cases.
  expect(content.slice(-9).map(({ props }) => props.id)).toEqual([
    "letterhead",
    "title",
    "recipient",
    "introduction",
    "loan-details",
    "conditions",
    "signature",
    "divider",
    "disclaimer",
  ]);
});

test("the uploaded square logo goes before the company's web one, and that before its picture", () => {
  // Leaving out the second argument gives an undefined web logo, so the last call falls through to
  // the company's picture.
  const squareLogo = (square: string | null, squareLogoUrl?: string) =>
    getOrganizationLetterDefaults({ imageUrl: "picture" }, { squareLogoUrl }, { square }).branding.squareLogo;
  expect([squareLogo("uploaded", "web"), squareLogo(null, "web"), squareLogo(null)]).toEqual([
    "uploaded",
    "web",
    "picture",
  ]);
});
