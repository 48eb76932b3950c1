import type { PricingFact, PricingInputs } from "@velto/definitions/pricing-inputs";

export type FactValue = string | number | boolean;

/** Decided by the key it carries. */
export type Condition =
  | { readonly constant: boolean }
  | { readonly not: Condition }
  | { readonly all: readonly Condition[] }
  | { readonly any: readonly Condition[] }
  | FieldCondition;

export type FieldCondition =
  | { readonly field: PricingFact; readonly op: "eq" | "neq"; readonly value: FactValue }
  | { readonly field: PricingFact; readonly op: "in" | "notIn"; readonly values: readonly FactValue[] }
  | {
      readonly field: PricingFact;
      readonly op: NumericOperator;
      readonly value: number | { readonly parameter: string };
    };

export type NumericOperator = "gt" | "gte" | "lt" | "lte";

/** A page of a guideline document, or a range of cells in a workbook. */
export type GuidelineSource =
  | { readonly documentId: string; readonly fileName: string; readonly page: number; readonly section: string }
  | { readonly fileName: string; readonly sheet: string; readonly range: string };

export interface EligibilityRule {
  readonly id: string;
  /** A required condition must hold for the product to be eligible, an excluding one must not. */
  readonly effect: "require" | "exclude";
  readonly condition: Condition;
  /** What the loan officer reads when the rule fails: the requirement and what to change. */
  readonly message: string;
  readonly source?: GuidelineSource;
}

export type InvestorKey = "newrez" | "rocket_pro" | "uwm";

/** Shared by all readers: products and their rules never change once they are built. */
export interface InvestorProduct {
  /** The investor's key, a colon and the product's own key. */
  readonly id: string;
  readonly investor: InvestorKey;
  readonly name: string;
  readonly group: string;
  /** The investor's own code. */
  readonly sourceCode?: string;
  /** The type of loan that it makes: not every product has a rule on it. */
  readonly loanType: Pick<PricingInputs, "programProvider" | "productProgram">;
  readonly definitionVersion: number;
  readonly eligibility: readonly EligibilityRule[];
  readonly adjustments: readonly never[];
}
