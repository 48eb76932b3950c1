import type { PricingFact, PricingInputs } from "@velto/definitions/pricing-inputs";
import type { Condition, NumericOperator } from "../types";

type FactOf<Fact extends PricingFact> = NonNullable<PricingInputs[Fact]>;
type NumericFact = { [Fact in PricingFact]: FactOf<Fact> extends number ? Fact : never }[PricingFact];

export const all = (...conditions: Condition[]): Condition => ({ all: conditions });

export const any = (...conditions: Condition[]): Condition => ({ any: conditions });

export const not = (condition: Condition): Condition => ({ not: condition });

export const eq = <Fact extends PricingFact>(field: Fact, value: FactOf<Fact>): Condition => ({
  field,
  op: "eq",
  value,
});

export const oneOf = <Fact extends PricingFact>(field: Fact, values: readonly FactOf<Fact>[]): Condition => ({
  field,
  op: "in",
  values,
});

export const compare = (field: NumericFact, op: NumericOperator, value: number): Condition => ({ field, op, value });

/** Both bounds belong to the range. */
export const between = (field: NumericFact, minimum: number, maximum: number): Condition =>
  all(compare(field, "gte", minimum), compare(field, "lte", maximum));
