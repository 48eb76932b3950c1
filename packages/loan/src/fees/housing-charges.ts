import { dollarsToCents } from "@velto/utils/money";
import type { FeeCharge, FeeEstimate } from "./types";

interface MonthlyHousing {
  /** Dollars a month. */
  monthlyInsurance: number;
  monthlyTax?: number;
}

interface HousingScenario {
  purpose?: { kind: string };
  escrowElection?: "all" | "taxesOnly" | "none";
}

const PREPAID_MONTHS = new Map([
  ["purchase", 12],
  ["refinance", 3],
]);
const ESCROW_MONTHS = 3;

/** Prepaid insurance and the first escrow deposits, as far as the monthly housing costs are known. */
export function deriveLoanHousingCharges(
  scenario: HousingScenario,
  { monthlyInsurance, monthlyTax }: MonthlyHousing,
): { charges: FeeEstimate[]; warnings: string[] } {
  const charges: FeeEstimate[] = [];
  const warnings: string[] = [];

  const prepaidMonths = PREPAID_MONTHS.get(scenario.purpose?.kind ?? "");
  if (prepaidMonths)
    charges.push(
      estimate("prepaid:homeownersInsurance", monthlyInsurance * prepaidMonths, {
        name: "Prepaid Homeowners Insurance",
        item: { kind: "prepaid", type: { value: "HomeownersInsurancePremium" } },
        paidTo: { value: "ThirdPartyProvider" },
        section: "Prepaids",
      }),
    );
  else if (!scenario.purpose) warnings.push("Choose the loan purpose to calculate prepaid insurance.");

  const { escrowElection } = scenario;
  if (!escrowElection) warnings.push("Choose the escrow election to calculate initial escrow deposits.");
  if (escrowElection === "all" || escrowElection === "taxesOnly") {
    if (monthlyTax === undefined)
      warnings.push("Enter the property value or tax bill to estimate the initial tax escrow.");
    else
      charges.push(
        estimate(
          "escrow:propertyTax",
          monthlyTax * ESCROW_MONTHS,
          escrowDeposit("Initial Property Tax Escrow", "PropertyTax"),
        ),
      );
  }
  if (escrowElection === "all")
    charges.push(
      estimate(
        "escrow:homeownersInsurance",
        monthlyInsurance * ESCROW_MONTHS,
        escrowDeposit("Initial Homeowners Insurance Escrow", "HomeownersInsurance"),
      ),
    );
  return { charges, warnings };
}

const estimate = (chargeKey: string, dollars: number, charge: FeeCharge): FeeEstimate => ({
  chargeKey,
  // A twelfth of a yearly bill is no exact number: three of them may lie a hair below the half cent that they are.
  amountCents: dollarsToCents(Number(dollars.toFixed(8))),
  source: "estimate",
  charge,
});

const escrowDeposit = (name: string, type: string): FeeCharge => ({
  name,
  item: { kind: "escrow", type: { value: type } },
  paidTo: { value: "Lender" },
  section: "InitialEscrowPaymentAtClosing",
});
