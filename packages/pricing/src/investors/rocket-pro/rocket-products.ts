/*
 * Turns each Rocket product spec into an `InvestorProduct` whose eligibility joins the structure
 * rules built here with those from `rocketGuidelineRules`. Structure rules a spec doesn't call for
 * are dropped before the two lists are joined. `ROCKET_PRODUCTS` is built once, at module load, in
 * the order of the specs.
 */
import { rocketGuidelineRules } from "./rocket-guidelines";
import { ROCKET_PRODUCT_SPECS, type RocketProductSpec } from "./rocket-specs";
import type { EligibilityRule, InvestorProduct } from "../../types";
import { between } from "../../utils/bindings";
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

const REFINANCE_PROGRAMS: ReadonlySet<string> = new Set([
  "fhaStreamline",
  "fhaCreditQualifyingStreamline",
  "vaIrrrl",
  "vaCreditQualifyingIrrrl",
  "refiNow",
  "refiPossible",
]);

export function defineRocketProduct(spec: RocketProductSpec): InvestorProduct {
  return {
    id: `rocket_pro:${spec.key}`,
    investor: "rocket_pro",
    name: spec.name,
    group: spec.group,
    ...(spec.code && { sourceCode: spec.code }),
    loanType: { programProvider: spec.programProvider ?? "conventional" },
    definitionVersion: spec.programProvider === "nonQm" ? 3 : 2,
    eligibility: [...structureRules(spec), ...rocketGuidelineRules(spec)],
    adjustments: [],
  };
}

/**
 * An undefined `highBalance` adds no balance rule while false still adds one, hence the comparison
 * with undefined. "Home Equity" and "DSCR" are matched exactly, so renaming a group in the specs
 * changes eligibility.
 */
function structureRules(spec: RocketProductSpec): EligibilityRule[] {
  const { programs, programProvider, highBalance, armFixedMonths } = spec;
  const rules = [
    programRule(programs, programs.join(" or ")),
    rateTypeRule(spec.rateType),
    interestOnlyRule(spec.interestOnly),
    lienRule(spec.group === "Home Equity" ? "second" : "first"),
    programProvider && loanTypeRule(programProvider),
    highBalance !== undefined && balanceRule(highBalance),
    termRule(spec),
    armFixedMonths !== undefined && armPeriodRule(armFixedMonths),
    programs.some((program) => REFINANCE_PROGRAMS.has(program)) && refinanceRule,
    spec.group === "DSCR" && investmentRule,
  ];
  return rules.filter((rule) => !!rule);
}

/**
 * ARM specs carry no term limits and so get no term rule; 312 to 360 months reads "between 26 and
 * 30 years".
 */
function termRule({ minimumTermMonths: minimum, maximumTermMonths: maximum }: RocketProductSpec) {
  if (minimum === undefined || maximum === undefined) return undefined;
  return structureRule(
    "term",
    between("termMonths", minimum, maximum),
    `Select a term between ${minimum / 12} and ${maximum / 12} years.`,
  );
}

export const ROCKET_PRODUCTS: readonly InvestorProduct[] = ROCKET_PRODUCT_SPECS.map(defineRocketProduct);
