import { stateNames } from "@velto/definitions/us-states";

/** No field of a loan is a text or a date, so their operators need no label. */
export const operatorLabels = {
  between: "Is Between",
  eq: "Is",
  gt: "Is Greater Than",
  gte: "Is At Least",
  in: "Is Any Of",
  isMissing: "Is Missing",
  isPresent: "Is Present",
  lt: "Is Less Than",
  lte: "Is At Most",
  neq: "Is Not",
  notIn: "Is None Of",
} as const;

export type LoanOperator = keyof typeof operatorLabels;

export const optionLabels: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  "loan.mortgageType": {
    conventional: "Conventional",
    fha: "FHA",
    nonQm: "Non-QM",
    other: "Other",
    usda: "USDA",
    va: "VA",
  },
  "loan.occupancy": { investment: "Investment Property", primary: "Primary Residence", secondary: "Second Home" },
  "loan.purpose": { purchase: "Purchase", refi: "Refinance", refiCashOut: "Cash-Out Refinance" },
  "property.state": stateNames,
};
