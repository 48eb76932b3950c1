import { loanPath } from "../loan-path";
import type { ProductOption } from "../summary/product-combobox";

interface SetupDestination {
  /** A region of the terms page, or another page of the loan. */
  href: string;
  label: string;
}

type RequirementKey = ProductOption["setupRequirements"][number]["key"];

const REGIONS: { [Key in RequirementKey]?: SetupDestination } = {
  pricingPeriodDays: { href: "#pricing-period", label: "Choose an available pricing period" },
  prepaymentMonths: { href: "#prepayment-penalty", label: "Configure prepayment penalty" },
  prepaymentType: { href: "#prepayment-penalty", label: "Configure prepayment penalty" },
  termMonths: { href: "#amortization", label: "Configure amortization" },
  rateType: { href: "#amortization", label: "Configure amortization" },
  interestOnly: { href: "#amortization", label: "Configure amortization" },
  armFixedMonths: { href: "#amortization", label: "Configure amortization" },
  loanAmount: { href: "#mortgage-type", label: "Complete mortgage details" },
  loanPurpose: { href: "#mortgage-type", label: "Complete mortgage details" },
  occupancy: { href: "#mortgage-type", label: "Complete mortgage details" },
  lienPosition: { href: "#mortgage-type", label: "Complete mortgage details" },
};

const PAGES: { [Key in RequirementKey]?: [page: string, label: string] } = {
  escrowWaived: ["escrow", "Review escrow"],
  qualifyingCreditScore: ["credit", "Review credit"],
  creditScoreModel: ["credit", "Review credit"],
  dtiPercent: ["liabilities", "Review income & liabilities"],
  dscr: ["real-estate", "Add rent & housing costs in Real Estate"],
};

/** Where a detail is entered that a product still needs. */
export function setupDestination(key: RequirementKey, loanKey: string): SetupDestination {
  const [page, label] = PAGES[key] ?? ["real-estate", "Review property details"];
  return REGIONS[key] ?? { href: loanPath(loanKey, page), label };
}
