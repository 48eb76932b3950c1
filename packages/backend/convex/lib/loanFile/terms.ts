import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import { LIEN_PRIORITY_TYPES } from "../../../validators/loan-fields";
import type { NewScenario } from "../createLoan";
import { cents, count, known, present } from "./facts";

const PURPOSES = {
  purchase: { kind: "purchase" },
  refi: { kind: "refinance", cashOut: "NoCashOut" },
  refiCashOut: { kind: "refinance", cashOut: "CashOut" },
} as const;
const OCCUPANCIES = { primary: "PrimaryResidence", secondary: "SecondHome", investment: "Investment" } as const;

export function importedScenario({ loanSetup }: Mismo34Loan): NewScenario {
  const { programProvider, refiOrPurchase, occupancy, amortizationType, interestRate } = loanSetup;
  const termMonths = count(loanSetup.termInMonths, 600) || undefined;
  return present({
    purpose: refiOrPurchase && PURPOSES[refiOrPurchase],
    program: programProvider && { family: programProvider },
    baseLoanAmountCents: cents(loanSetup.loanAmount),
    purchasePriceAmountCents: cents(loanSetup.purchasePrice),
    rate: {
      kind: amortizationType === "AdjustableRate" ? ("adjustable" as const) : ("fixed" as const),
      noteRatePercent: interestRate !== undefined && interestRate >= 0 && interestRate < 100 ? interestRate : undefined,
      firstRateChangeMonths: count(loanSetup.armFixedPeriodMonths, 600),
    },
    maturityTermMonths: termMonths,
    amortizationTermMonths: termMonths,
    lienPriorityType: known(LIEN_PRIORITY_TYPES, loanSetup.lienPriorityType),
    proposedPropertyUsageType: occupancy && { value: OCCUPANCIES[occupancy] },
  });
}

/** Taxes and insurance of the new loan, which files state by the month. */
export function importedHousingCosts({ loanSetup }: Mismo34Loan) {
  const yearly = (type: string) => {
    const expense = loanSetup.housingExpenses?.find((item) => item.type === type && item.timingType === "Proposed");
    const monthly = cents(expense?.paymentAmount);
    return monthly === undefined ? undefined : monthly * 12;
  };
  return present({
    annualPropertyTaxAmountCents: yearly("RealEstateTax"),
    annualInsuranceAmountCents: yearly("HomeownersInsurance"),
  });
}
