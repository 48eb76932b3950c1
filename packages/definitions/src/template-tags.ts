import { wholeDollarText } from "@velto/utils/money";
// Fields of a loan or a contact that texts may name, as "{{primaryBorrower.firstName}}", and how they are filled in. Ids
// stand in saved templates and sequences and never change.

export interface TemplateTagField {
  id: string;
  label: string;
  group: string;
  /** The path of the value in the context that fills the text. */
  path: string;
  format: "text" | "currency";
  /** The text in place of a missing value. */
  fallback: string;
  source: string;
  keywords?: readonly string[];
}

const field = (
  id: string,
  group: string,
  label: string,
  keywords: readonly string[],
  own: Partial<Pick<TemplateTagField, "path" | "format">> = {},
): TemplateTagField => ({
  id,
  label,
  group,
  path: id,
  format: "text",
  fallback: "",
  source: "appWithRelations",
  keywords,
  ...own,
});

export const TEMPLATE_TAG_FIELDS: readonly TemplateTagField[] = [
  field("primaryBorrower.firstName", "Borrower", "Borrower First Name", ["borrower", "primary borrower"], {
    path: "primaryBorrower.contact.firstName",
  }),
  field("primaryBorrower.lastName", "Borrower", "Borrower Last Name", ["borrower", "primary borrower"], {
    path: "primaryBorrower.contact.lastName",
  }),
  field("primaryBorrower.fullName", "Borrower", "Full Name", ["borrower", "primary borrower", "name"], {
    path: "primaryBorrower.contact.fullName",
  }),
  field("primaryBorrower.email", "Borrower", "Email", ["borrower", "primary borrower"], {
    path: "primaryBorrower.contact.email",
  }),
  field("primaryBorrower.phone", "Borrower", "Phone", ["borrower", "primary borrower"], {
    path: "primaryBorrower.contact.phone",
  }),
  field(
    "secondaryBorrower.firstName",
    "Co-borrower",
    "Co-borrower First Name",
    ["secondary borrower", "co borrower", "coborrower"],
    { path: "secondaryBorrower.contact.firstName" },
  ),
  field(
    "secondaryBorrower.lastName",
    "Co-borrower",
    "Co-borrower Last Name",
    ["secondary borrower", "co borrower", "coborrower"],
    { path: "secondaryBorrower.contact.lastName" },
  ),
  field(
    "secondaryBorrower.fullName",
    "Co-borrower",
    "Full Name",
    ["secondary borrower", "co borrower", "coborrower", "name"],
    { path: "secondaryBorrower.contact.fullName" },
  ),
  field(
    "assignedLoanOfficer.firstName",
    "Assigned User",
    "Assigned User First Name",
    ["assigned user", "loan officer", "lo", "user"],
    { path: "assignedLoanOfficer.user.firstName" },
  ),
  field(
    "assignedLoanOfficer.lastName",
    "Assigned User",
    "Assigned User Last Name",
    ["assigned user", "loan officer", "lo", "user"],
    { path: "assignedLoanOfficer.user.lastName" },
  ),
  field("emailSender.firstName", "Email Sender", "Sender First Name", ["sender", "loan officer"]),
  field("emailSender.lastName", "Email Sender", "Sender Last Name", ["sender", "loan officer"]),
  field("emailSender.email", "Email Sender", "Sender Email", ["sender", "mailbox"]),
  field("organization.name", "Organization", "Organization Name", ["company", "org", "organization"]),
  field("subjectProperty.streetAddress", "Property", "Street Address", ["address", "property"]),
  field("subjectProperty.city", "Property", "City", ["property"]),
  field("subjectProperty.state", "Property", "State", ["property"]),
  field("activeLoanSetup.loanAmount", "Loan", "Loan Amount", ["loan", "amount"], { format: "currency" }),
  field("leadProvider.name", "Lead", "Lead Provider", ["lead provider", "source"]),
];

export function filterTemplateTagFields(query: string): TemplateTagField[] {
  const needle = query.trim().toLowerCase();
  return TEMPLATE_TAG_FIELDS.filter(({ id, label, group, path, keywords = [] }) =>
    [id, label, group, path, ...keywords].some((text) => text.toLowerCase().includes(needle)),
  );
}

export const getTemplateTagField = (id: string): TemplateTagField | undefined =>
  TEMPLATE_TAG_FIELDS.find((known) => known.id === id);

/** What a tag in a rich text carries of its field. */
export const toTemplateTagAttrs = ({ fallback, format, id, label, path, source }: TemplateTagField) => ({
  fallback,
  format,
  id,
  label,
  path,
  source,
});

type TemplateTagValue = string | number | boolean | null | undefined;

export function formatTemplateTagValue(
  value: TemplateTagValue,
  format: TemplateTagField["format"],
  fallback = "",
): string {
  if (value === undefined || value === null || value === "") return fallback;
  return format === "currency" && typeof value === "number" ? wholeDollarText(value) : String(value);
}

/** The value at the path, if it is a plain one. */
function valueAt(context: object, path: string): TemplateTagValue {
  let value: unknown = context;
  for (const name of path.split(".")) {
    if (typeof value !== "object" || value === null || !Object.hasOwn(value, name)) return undefined;
    value = (value as Record<string, unknown>)[name];
  }
  return typeof value === "string" || typeof value === "number" || typeof value === "boolean" ? value : undefined;
}

const TOKEN = /\{\{([^{}]+)\}\}/g;

/**
 * Fills in what is known; other tags stay, for the member to complete. One pass over the text as it was written: a contact
 * may be named like a tag.
 */
export const resolveSmsTemplate = (markup: string, context: object): string =>
  markup.replace(TOKEN, (token, id: string) => {
    const known = getTemplateTagField(id);
    return known ? formatTemplateTagValue(valueAt(context, known.path), known.format, token) : token;
  });

export const hasUnresolvedSmsTemplate = (text: string): boolean => text.search(TOKEN) >= 0;

/** The fields that a text message can name, with or without a loan or a contact at hand. */
export const getSmsTemplateFields = (hasLoan: boolean, hasContact = true): TemplateTagField[] =>
  TEMPLATE_TAG_FIELDS.filter(
    ({ group }) =>
      group !== "Email Sender" && (hasLoan || (hasContact && group === "Borrower") || group === "Organization"),
  );

export const smsTemplateAvailable = (text: string, fields: readonly TemplateTagField[]): boolean =>
  [...text.matchAll(TOKEN)].every(([, id]) => !getTemplateTagField(id!) || fields.some((known) => known.id === id));
