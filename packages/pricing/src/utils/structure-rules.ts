import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import type { Condition, EligibilityRule } from "../types";
import { eq, oneOf } from "./bindings";

// The terms by which an investor tells its products apart, worded alike for all that share them.

type Fact<Name extends keyof PricingInputs> = NonNullable<PricingInputs[Name]>;

export const structureRule = (id: string, condition: Condition, message: string): EligibilityRule => ({
  id,
  effect: "require",
  condition,
  message,
});

export const programRule = (programs: readonly Fact<"productProgram">[], name: string) =>
  structureRule("program", oneOf("productProgram", programs), `Select ${name} financing.`);

export const rateTypeRule = (rateType: Fact<"rateType">) =>
  structureRule("rate-type", eq("rateType", rateType), `Select a ${rateType} interest rate.`);

export const interestOnlyRule = (interestOnly: boolean) =>
  structureRule(
    "interest-only",
    eq("interestOnly", interestOnly),
    interestOnly ? "Select interest-only payments." : "Select amortizing payments.",
  );

export const lienRule = (position: Fact<"lienPosition">) =>
  structureRule("lien", eq("lienPosition", position), `Select a ${position} lien.`);

export const loanTypeRule = (provider: Fact<"programProvider">) =>
  structureRule("loan-type", eq("programProvider", provider), `Select a ${provider} loan.`);

export const balanceRule = (highBalance: boolean) =>
  structureRule(
    "balance",
    eq("highBalance", highBalance),
    highBalance ? "Select a high balance loan." : "Select a standard balance loan.",
  );

export const armPeriodRule = (months: number) =>
  structureRule("arm-period", eq("armFixedMonths", months), `Select a ${months / 12}-year initial fixed ARM period.`);

export const refinanceRule = structureRule("refinance", eq("loanPurpose", "refi"), "Select a rate/term refinance.");

export const investmentRule = structureRule(
  "investment",
  eq("occupancy", "investment"),
  "Select an investment property.",
);
