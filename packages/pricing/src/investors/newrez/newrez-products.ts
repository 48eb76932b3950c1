/*
 * Turns each NewRez spec into a catalog product with the rules that decide whether a loan fits it.
 * What a family of products shares comes from NEWREZ_FAMILIES, the rest from the spec. The rules
 * cover structure, income documents, penalty and rental; none sets a bound on score, debts or
 * leverage.
 */
import { NEWREZ_FAMILIES, NEWREZ_PRODUCT_SPECS, type NewRezProductSpec } from "./newrez-specs";
import type { EligibilityRule, InvestorProduct } from "../../types";
import { all, compare, eq } from "../../utils/bindings";
import {
  armPeriodRule,
  balanceRule,
  interestOnlyRule,
  investmentRule,
  lienRule,
  loanTypeRule,
  programRule,
  rateTypeRule,
  refinanceRule,
  structureRule,
} from "../../utils/structure-rules";

/**
 * The id is in lower case while sourceCode keeps the spec's spelling, so codes that differ only in
 * case would collide.
 */
export function defineNewRezProduct(spec: NewRezProductSpec): InvestorProduct {
  const family = NEWREZ_FAMILIES[spec.family];
  return {
    id: `newrez:${spec.code.toLowerCase()}`,
    investor: "newrez",
    name: spec.name,
    group: family.group,
    sourceCode: spec.code,
    loanType: { programProvider: family.programProvider ?? "conventional" },
    definitionVersion: family.programProvider === "nonQm" ? 2 : 1,
    eligibility: eligibilityRules(spec),
    adjustments: [],
  };
}

function eligibilityRules(spec: NewRezProductSpec): EligibilityRule[] {
  const family = NEWREZ_FAMILIES[spec.family];
  // Rules that don't apply leave false or undefined here and are filtered out below. The order
  // counts: reasons are shown in it, and requiredValues in eligibility.ts takes the first fitting
  // rule on a field. A spec of 360 months asks for a 30-year term, one without termMonths for
  // none.
  const rules = [
    programRule(family.programs, family.group),
    rateTypeRule(spec.rateType),
    interestOnlyRule(spec.interestOnly ?? false),
    lienRule(spec.family === "homeEquity" ? "second" : "first"),
    family.programProvider && loanTypeRule(family.programProvider),
    family.usesHighBalance && balanceRule(spec.highBalance ?? false),
    spec.termMonths !== undefined &&
      structureRule("term", eq("termMonths", spec.termMonths), `Select a ${spec.termMonths / 12}-year term.`),
    spec.armFixedMonths !== undefined && armPeriodRule(spec.armFixedMonths),
    ...qualificationRules(spec),
    (spec.family === "refiNow" || spec.family === "refiPossible") && refinanceRule,
    (spec.family === "smartVest" || spec.family === "smartVestPlatinum") && investmentRule,
  ];
  return rules.filter((rule) => !!rule);
}

/** What a product asks of the borrower's income, the penalty and the rental. */
function qualificationRules(spec: NewRezProductSpec) {
  const { documentation, minimumSelfEmploymentMonths, prepaymentMonths, shortTermRental } = spec;
  // The comparisons with undefined let a penalty of 0 months or a shortTermRental of false still
  // make a rule, whereas texasA6 makes one only when it is true.
  return [
    documentation !== undefined &&
      structureRule(
        "documentation",
        eq("documentation", documentation),
        "Select the matching income documentation program.",
      ),
    minimumSelfEmploymentMonths !== undefined &&
      structureRule(
        "self-employment",
        all(eq("selfEmployed", true), compare("selfEmploymentMonths", "gte", minimumSelfEmploymentMonths)),
        "Provide the required self-employment history.",
      ),
    prepaymentMonths !== undefined &&
      structureRule(
        "prepayment",
        eq("prepaymentMonths", prepaymentMonths),
        "Select the matching prepayment penalty period.",
      ),
    shortTermRental !== undefined &&
      structureRule("rental", eq("shortTermRental", shortTermRental), "Select the matching rental program."),
    spec.texasA6 &&
      structureRule(
        "texas-a6",
        all(eq("loanPurpose", "refiCashOut"), eq("state", "TX")),
        "Select a Texas Section 50(a)(6) cash-out refinance.",
      ),
  ];
}

/**
 * map also passes the index, so a second parameter of defineNewRezProduct would receive it.
 */
export const NEWREZ_PRODUCTS: readonly InvestorProduct[] = NEWREZ_PRODUCT_SPECS.map(defineNewRezProduct);
