/** Fields that letter text can hold, in the order in which they are offered. */
export const letterFields = [
  { key: "borrower.names", label: "Borrower names" },
  { key: "borrower.firstNames", label: "First names" },
  { key: "loan.purchasePrice", label: "Purchase price" },
  { key: "loan.amount", label: "Loan amount" },
  { key: "loan.program", label: "Loan program" },
  { key: "loan.downPayment", label: "Down payment" },
  { key: "letter.date", label: "Letter date" },
  { key: "letter.expirationDate", label: "Expiration date" },
  { key: "organization.name", label: "Company name" },
  { key: "organization.address", label: "Company address" },
  { key: "organization.contact", label: "Company contact" },
  { key: "organization.phone", label: "Company phone" },
  { key: "organization.email", label: "Company email" },
  { key: "organization.website", label: "Company website" },
  { key: "organization.nmls", label: "Company NMLS" },
  { key: "loanOfficer.name", label: "Officer name" },
  { key: "loanOfficer.title", label: "Officer title" },
  { key: "loanOfficer.nmls", label: "Officer NMLS" },
  { key: "loanOfficer.phone", label: "Officer phone" },
  { key: "loanOfficer.email", label: "Officer email" },
] as const;

/**
 * Taken from the list above, whose "as const" keeps each key as a literal. Adding a field there
 * extends this type, and the example values or organization values then fail to compile until they
 * include it.
 */
export type LetterFieldKey = (typeof letterFields)[number]["key"];
/**
 * Requires a string for every field; a field without content holds "".
 */
export type LetterValues = Record<LetterFieldKey, string>;
/**
 * Picks keys by their prefix. A new key that starts with "organization." has to be supplied by
 * getOrganizationLetterDefaults, any other by exampleLoanValues.
 */
type OrganizationKey = Extract<LetterFieldKey, `organization.${string}`>;
export type OrganizationValues = Pick<LetterValues, OrganizationKey>;

/**
 * Typed with plain string keys so that text read from HTML can be looked up without a cast.
 */
const labels: ReadonlyMap<string, string> = new Map(letterFields.map(({ key, label }) => [key, label]));

/**
 * Narrows the type, which lets resolveLetterHtml index the values with an attribute it has just
 * read.
 */
export const isLetterFieldKey = (text: string): text is LetterFieldKey => labels.has(text);
/**
 * An unknown key is shown as it is, so a token with an outdated key still has a label.
 */
export const letterFieldLabel = (key: string): string => labels.get(key) ?? key;

/** The HTML of a field. Only the element and this attribute are read back. */
export const letterToken = (key: LetterFieldKey): string => `<span data-letter-token="${key}">${key}</span>`;

/** An example loan: the designer isn't opened for a real one. */
export const exampleLoanValues: Omit<LetterValues, OrganizationKey> = {
  "borrower.firstNames": "Maya & Daniel",
  "borrower.names": "Maya & Daniel Brooks",
  "letter.date": "September 29, 2026",
  "letter.expirationDate": "December 28, 2026",
  "loan.amount": "$520,000",
  "loan.downPayment": "20%",
  "loan.program": "Conventional · 30-Year Fixed",
  "loan.purchasePrice": "$650,000",
  "loanOfficer.email": "jordan.ellis@example.com",
  "loanOfficer.name": "Jordan Ellis",
  "loanOfficer.nmls": "184206",
  "loanOfficer.phone": "(512) 555-0142",
  "loanOfficer.title": "Senior Loan Officer",
};
