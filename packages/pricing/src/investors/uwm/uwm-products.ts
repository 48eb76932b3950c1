/*
 * Builds the investor's product list once, when the module loads, from the specs read off the rate
 * sheet. Each supported product gets rules on its structure, such as provider, term and lien,
 * followed by the guideline rules for its program. The structural rules carry no source while the
 * guideline rules do, and isChecked in judge.ts relies on a source to tell a real guideline check
 * from a mere structural fit.
 */
import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import type { Condition, EligibilityRule, InvestorProduct } from "../../types";
import { between, eq, oneOf } from "../../utils/bindings";
import { uwmGuidelineRules } from "./uwm-guidelines";
import { UWM_PRODUCT_SPECS, type UwmProductSpec } from "./uwm-specs";

/**
 * Adding a source here would make a structural match look like a guideline check.
 */
export const uwmRule = (id: string, condition: Condition, message: string): EligibilityRule => ({
  id: `uwm:${id}`,
  effect: "require",
  condition,
  message,
});

/**
 * Only FHA and VA list streamlined programs, so the exemptions for them in government() can't be
 * reached through another provider's product.
 */
function programsOf(provider: UwmProductSpec["provider"]): NonNullable<PricingInputs["productProgram"]>[] {
  if (provider === "fha") return ["standard", "fhaStreamline", "fhaCreditQualifyingStreamline"];
  if (provider === "va") return ["standard", "vaIrrrl", "vaCreditQualifyingIrrrl"];
  return ["standard"];
}

function eligibilityRules(spec: UwmProductSpec): EligibilityRule[] {
  // An unsupported spec still becomes a product, but with no rules, and its guidelines are never
  // looked up.
  if (!spec.supported) return [];
  const { provider, rateType, highBalance, minimumTerm, maximumTerm, armFixedMonths } = spec;
  // Spec terms are in years and loan terms in months: 20 through 30 years becomes 240 through 360,
  // and a single 30-year term accepts 360 alone.
  const rules = [
    uwmRule("provider", eq("programProvider", provider), `Select a ${provider} loan.`),
    uwmRule("rate-type", eq("rateType", rateType), `Select a ${rateType} rate.`),
    uwmRule("balance", eq("highBalance", highBalance), "Select the matching balance category."),
    uwmRule(
      "term",
      between("termMonths", minimumTerm * 12, maximumTerm * 12),
      `Select a term from ${minimumTerm} through ${maximumTerm} years.`,
    ),
    uwmRule("amortization", eq("interestOnly", false), "Select a fully amortizing loan."),
    uwmRule("lien", eq("lienPosition", "first"), "Select a first lien."),
    uwmRule("program", oneOf("productProgram", programsOf(provider)), "Select a matching UWM program."),
    ...uwmGuidelineRules(spec),
  ];
  if (armFixedMonths !== undefined)
    rules.push(
      uwmRule("arm-period", eq("armFixedMonths", armFixedMonths), "Select the matching initial fixed ARM period."),
    );
  return rules;
}

export const UWM_PRODUCTS: readonly InvestorProduct[] = UWM_PRODUCT_SPECS.map((spec) => ({
  id: `uwm:${spec.key}`,
  investor: "uwm",
  name: spec.title,
  group: spec.sheet,
  // Jumbo loans are conventional ones that no agency buys.
  loanType:
    spec.provider === "other"
      ? { programProvider: "conventional", productProgram: "jumbo" }
      : { programProvider: spec.provider },
  definitionVersion: 2,
  eligibility: eligibilityRules(spec),
  adjustments: [],
}));
