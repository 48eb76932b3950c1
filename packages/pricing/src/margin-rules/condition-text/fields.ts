import { stateNames } from "@velto/definitions/us-states";
import type { MarginRuleCondition } from "../stored-condition";
import { loanPredicates } from "../loan-predicates";
import { namePattern } from "./phrases";

export type LoanField = MarginRuleCondition["field"];

const fieldAliases: Record<LoanField, readonly string[]> = {
  "loan.amount": ["loan size", "mortgage amount", "financing amount"],
  "loan.mortgageType": ["loan type", "program", "loan program", "loan product", "mortgage product"],
  "loan.occupancy": ["occupancy", "occupancy type"],
  "loan.purpose": ["purpose"],
  "loan.qualifyingCreditScore": ["credit score", "fico", "fico score"],
  "property.estimatedValue": ["property value", "home value", "appraised value", "appraisal value"],
  "property.state": ["state", "property state"],
};

const enumAliases: Readonly<Record<string, Readonly<Record<string, readonly string[]>>>> = {
  "loan.mortgageType": { nonQm: ["non qm", "non qualified mortgage"] },
  "loan.occupancy": {
    investment: ["investment property", "non owner occupied"],
    primary: ["primary residence", "owner occupied"],
    secondary: ["second home", "secondary residence"],
  },
  "loan.purpose": {
    refi: ["refinance", "refinancing"],
    refiCashOut: ["cash out", "cash out refinance", "cashout", "cashout refinance"],
  },
  "property.state": {
    ...Object.fromEntries(Object.entries(stateNames).map(([code, name]) => [code, [name]])),
    // The district's full name is rarely written out, and "Washington" alone is the state on the west coast.
    dc: [stateNames.dc, "washington dc", "washington, dc"],
  },
};

/** Ordinary words that happen to be options: alone they say nothing about a field. */
const TOO_COMMON = new Set(["other", "in", "or", "me", "hi", "ok", "id"]);

const longestFirst = (a: { text: string }, b: { text: string }) => b.text.length - a.text.length;
const fields = Object.entries(loanPredicates.definition.fields) as [LoanField, { label: string; options?: string[] }][];

export const fieldMatchers = fields
  .flatMap(([field, { label }]) => [field, label, ...fieldAliases[field]].map((text) => ({ field, text })))
  .toSorted(longestFirst)
  .map(({ field, text }) => ({ field, pattern: namePattern(text) }));

export const optionMatchers = fields
  .flatMap(([field, { options = [] }]) =>
    options.flatMap((option) =>
      [option, ...(enumAliases[field]?.[option] ?? [])].map((text) => ({ field, option, text })),
    ),
  )
  .toSorted(longestFirst)
  .map(({ field, option, text }) => ({
    field,
    option,
    pattern: namePattern(text),
    infersField: !TOO_COMMON.has(text.toLowerCase()),
  }));

export const isEnumeration = (field: LoanField): boolean => loanPredicates.definition.fields[field]!.kind === "enum";
