import type { LoanOperator } from "../condition-labels";

/** "700 or below", "700 and up". */
const openEnds = (...sides: string[]) => sides.flatMap((side) => [`or ${side}`, `and ${side}`]);

/** Phrases of each operator, in the order in which the operators are looked for. */
const PHRASES: readonly [operator: LoanOperator, symbols: string, phrases: readonly string[]][] = [
  ["isMissing", "", ["is missing", "is blank", "is empty", "not present", "has no value", "is not set", "is unknown"]],
  [
    "isPresent",
    "",
    ["is present", "is set", "is known", "has a value", "is not missing", "is not blank", "is not empty"],
  ],
  [
    "gte",
    ">=|≥",
    [
      "greater than or equal to",
      "at least",
      "no less than",
      "not less than",
      "not under",
      "not below",
      "minimum of",
      ...openEnds("above", "higher", "greater", "more", "over", "up"),
    ],
  ],
  [
    "lte",
    "<=|≤",
    [
      "less than or equal to",
      "at most",
      "no more than",
      "not greater than",
      "not over",
      "not above",
      "up to",
      "maximum of",
      ...openEnds("below", "lower", "less", "under", "fewer", "down"),
    ],
  ],
  ["notIn", "", ["not in", "none of", "not one of", "not any of"]],
  [
    "neq",
    "!=|<>",
    ["does not equal", "doesn't equal", "not equal to", "is not equal to", "isn't equal to", "is not", "isn't"],
  ],
  ["between", "", ["between", "from"]],
  ["gt", ">", ["greater than", "more than", "over", "above", "exceeds"]],
  ["lt", "<", ["less than", "under", "below"]],
  ["in", "", ["one of", "any of"]],
  ["eq", "=", ["equal to", "is equal to", "equals", "equal", "is", "are"]],
];

/** "in" alone counts only before something that can be in a list. */
const IN_BEFORE_VALUES = String.raw`\bin\b(?=\s+\S)`;

export const operatorMatchers = PHRASES.map(([operator, symbols, phrases]) => {
  const words = `\\b(?:${phrases.toSorted((a, b) => b.length - a.length).join("|")})\\b`;
  const patterns = [symbols, words, operator === "in" ? IN_BEFORE_VALUES : ""].filter(Boolean);
  return { operator, pattern: new RegExp(patterns.join("|"), "i") };
});

/** What predictions may name, as it is described to the model that makes them. */
export const operatorDescriptions: Record<LoanOperator, string> = {
  between: "Between two inclusive bounds",
  eq: "Equals",
  gt: "Strictly greater than",
  gte: "Greater than or equal to",
  in: "Is any of these values",
  isMissing: "Has no value",
  isPresent: "Has a value",
  lt: "Strictly less than",
  lte: "Less than or equal to",
  neq: "Does not equal",
  notIn: "Is none of these values",
};
