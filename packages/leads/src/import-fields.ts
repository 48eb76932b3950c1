/*
 * Lists the fields that a lead can fill and what kind of value each takes. chooseColumns walks
 * VELTO_FIELDS, so the order here is the order of its mappings, and the type LeadFieldName is read
 * off the same list. The column names at the end stand for facts kept beside these fields, except
 * the campaign, which is one of them.
 */
import { PROPERTY_TYPES } from "@velto/definitions/loan-definitions";
import { states } from "@velto/definitions/us-states";

export interface ImportTargetField {
  /** Names the column of a lead file, and the place in a posted lead. */
  name: string;
  label: string;
  description: string;
  /**
   * Left out where a lead may come without the value; in the list, both names, email and phone
   * have it.
   */
  required?: boolean;
  /**
   * Left out for free text and for values with a format of their own, like a phone number or a
   * date of birth. In the list, each "enum" comes with its options.
   */
  kind?: "text" | "enum" | "number";
  /** What an enumerated value may be. */
  options?: readonly string[];
}

/** All that a lead can bring along, in the order of screens and files. */
export const VELTO_FIELDS = [
  {
    name: "primaryBorrower.firstName",
    label: "First name",
    description: "Primary borrower legal first name.",
    required: true,
  },
  {
    name: "primaryBorrower.lastName",
    label: "Last name",
    description: "Primary borrower legal last name.",
    required: true,
  },
  {
    name: "primaryBorrower.email",
    label: "Email",
    description: "Primary borrower email address.",
    required: true,
  },
  { name: "primaryBorrower.phone", label: "Phone", description: "Primary borrower phone number.", required: true },
  { name: "primaryBorrower.ssn", label: "SSN", description: "Primary borrower Social Security number." },
  { name: "primaryBorrower.dob", label: "Date of birth", description: "Primary borrower date of birth." },
  { name: "subjectProperty.streetAddress", label: "Street address", description: "Subject property street address." },
  { name: "subjectProperty.city", label: "City", description: "Subject property city." },
  {
    name: "subjectProperty.state",
    label: "State",
    description: "Two-letter lowercase subject property state.",
    kind: "enum",
    options: states,
  },
  { name: "subjectProperty.zip", label: "ZIP code", description: "Subject property ZIP code." },
  { name: "subjectProperty.county", label: "County", description: "Subject property county." },
  {
    name: "subjectProperty.estimatedValue",
    label: "Estimated value",
    description: "Estimated subject property value.",
    kind: "number",
  },
  {
    name: "subjectProperty.type",
    label: "Property type",
    description: "Subject property type.",
    kind: "enum",
    options: PROPERTY_TYPES,
  },
  { name: "app.leadProviderExternalId", label: "Provider lead ID", description: "Lead provider unique lead id." },
  { name: "app.leadProviderCampaign", label: "Campaign", description: "Lead provider campaign." },
  { name: "app.leadProviderCost", label: "Lead cost", description: "Lead acquisition cost.", kind: "number" },
  { name: "loanSetup.loanAmount", label: "Loan amount", description: "Requested loan amount.", kind: "number" },
  {
    name: "loanSetup.refiOrPurchase",
    label: "Loan purpose",
    description: "Loan purpose.",
    kind: "enum",
    options: ["refi", "purchase", "refiCashOut"],
  },
  {
    name: "loanSetup.programProvider",
    label: "Loan program",
    description: "Loan program family.",
    kind: "enum",
    options: ["conventional", "fha", "va", "usda", "other"],
  },
  {
    name: "loanSetup.occupancy",
    label: "Occupancy",
    description: "Property occupancy.",
    kind: "enum",
    options: ["primary", "secondary", "investment"],
  },
  { name: "loanSetup.termInMonths", label: "Term", description: "Loan term in months.", kind: "number" },
] as const satisfies readonly ImportTargetField[];

/**
 * A union of the literal names, which `as const` keeps; `satisfies` checks the list without
 * widening them to string. A new entry joins the type by itself. NAMES in choose-columns spells
 * its fields out as plain strings, though, and the compiler won't notice a rename there.
 */
export type LeadFieldName = (typeof VELTO_FIELDS)[number]["name"];

/** The column that names a lead's officer. */
export const OFFICER_COLUMN = "app.assignedLoanOfficerId";
/**
 * Unlike the officer's column, this one is in VELTO_FIELDS, and `satisfies` makes it a type error
 * if the name there changes.
 */
export const CAMPAIGN_COLUMN = "app.leadProviderCampaign" satisfies LeadFieldName;

/** The line of the lead in the member's own file. */
export const LINE_COLUMN = "original.line";
/** Holds the lead company's own words, for fields whose value no longer says them. */
export const originalColumn = (name: string): string => `original.${name}`;
