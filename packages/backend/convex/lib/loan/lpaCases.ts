import type { NewProperty, NewScenario } from "./createLoan";
import type { NewPerson } from "./loanPeople";

interface LpaCase {
  key: string;
  label: string;
  person: Pick<NewPerson, "firstName" | "lastName" | "birthDate">;
  property: Pick<NewProperty, "streetAddress" | "city" | "state" | "zip" | "county">;
  purpose: NonNullable<NewScenario["purpose"]>;
  /** Dollars. */
  value: number;
  loan: number;
  rate: number;
}

/** Loans for trying out underwriting findings: each one's result is known in advance. */
export const LPA_CASES: readonly LpaCase[] = [
  {
    key: "accept-purchase",
    label: "Accept: Purchase, Primary Residence",
    person: { firstName: "Winston", lastName: "Acceptable", birthDate: "1984-03-12" },
    property: {
      streetAddress: "12 Approval Way",
      city: "Columbus",
      state: "oh",
      zip: "43215",
      county: "FRANKLIN COUNTY",
    },
    purpose: { kind: "purchase" },
    value: 420_000,
    loan: 336_000,
    rate: 6.625,
  },
  {
    key: "accept-refinance",
    label: "Accept: No Cash-Out Refinance",
    person: { firstName: "Rosa", lastName: "Lowerrate", birthDate: "1979-08-30" },
    property: { streetAddress: "48 Savings Ct", city: "Austin", state: "tx", zip: "78704", county: "TRAVIS COUNTY" },
    purpose: { kind: "refinance", cashOut: "NoCashOut" },
    value: 510_000,
    loan: 357_000,
    rate: 6.5,
  },
  {
    key: "accept-appraisal-waiver",
    label: "Accept: Eligible for an Appraisal Waiver",
    person: { firstName: "Wendell", lastName: "Waiverly", birthDate: "1971-11-05" },
    property: { streetAddress: "7 Relief Ln", city: "Boise", state: "id", zip: "83702", county: "ADA COUNTY" },
    purpose: { kind: "refinance", cashOut: "NoCashOut" },
    value: 600_000,
    loan: 300_000,
    rate: 6.375,
  },
  {
    key: "caution-credit",
    label: "Caution: Low Credit Score",
    person: { firstName: "Cassius", lastName: "Lowscore", birthDate: "1992-01-19" },
    property: {
      streetAddress: "301 Caution Rd",
      city: "Tampa",
      state: "fl",
      zip: "33606",
      county: "HILLSBOROUGH COUNTY",
    },
    purpose: { kind: "purchase" },
    value: 350_000,
    loan: 332_500,
    rate: 7.125,
  },
  {
    key: "caution-debt",
    label: "Caution: High Debt-to-Income Ratio",
    person: { firstName: "Delia", lastName: "Overextend", birthDate: "1988-06-27" },
    property: {
      streetAddress: "95 Heavy Load Ave",
      city: "Denver",
      state: "co",
      zip: "80211",
      county: "DENVER COUNTY",
    },
    purpose: { kind: "refinance", cashOut: "CashOut" },
    value: 640_000,
    loan: 512_000,
    rate: 6.875,
  },
];
