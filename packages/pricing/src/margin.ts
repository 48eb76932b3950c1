import type { PredicateFacts } from "@velto/predicates/evaluate";
import { conditionsHold } from "./margin-rules/loan-condition-facts";
import type { MarginRuleCondition } from "./margin-rules/stored-condition";

export interface MarginRule {
  _id: string;
  title: string;
  /** What stands beside a price in place of a title that no longer holds. */
  label?: string;
  enabled: boolean;
  expiresAt?: number;
  action: {
    type: "improve" | "worsen";
    amount: number;
    unit: "dollars" | "points";
    loanOfficerVisibility: "display_as_adjustment" | "include_in_base_price";
  };
  conditions: readonly MarginRuleCondition[];
}

export interface Margin {
  /** Stands in the base price alone: nobody but an administrator may tell it from the investor's own price. */
  hiddenPoints: number;
  adjustments: { id: string; label: string; costPoints: number }[];
}

/**
 * Points as people add them up; sums of eighths and of shares of the loan leave no trail of digits. As many as it takes for
 * $500 to be $500 again when they are a share of a large loan.
 */
export const roundPoints = (points: number): number => Number(points.toFixed(9)) + 0;

/** The company's margin: points added to a price, and taken off it. */
export function marginOf(
  rules: readonly MarginRule[],
  { loanAmount, facts, at }: { loanAmount: number; facts: PredicateFacts; at: number },
): Margin {
  const margin: Margin = { hiddenPoints: 0, adjustments: [] };
  for (const { _id, title, label = title, enabled, expiresAt = Infinity, action, conditions } of rules) {
    if (!enabled || expiresAt <= at || !conditionsHold(conditions, facts)) continue;
    const points = action.unit === "points" ? action.amount : (action.amount / loanAmount) * 100;
    const costPoints = roundPoints(action.type === "worsen" ? points : -points);
    if (action.loanOfficerVisibility === "include_in_base_price") margin.hiddenPoints += costPoints;
    else margin.adjustments.push({ id: _id, label, costPoints });
  }
  return margin;
}
