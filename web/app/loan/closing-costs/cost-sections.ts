import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";

type DerivedCosts = NonNullable<FunctionReturnType<typeof api.loanFees.derived>>;

interface CostRow {
  name: string;
  cents: number | null;
  /** For screen readers, where the name alone stands twice or says less. */
  label?: string;
  /** Where names may repeat. */
  key?: string;
}

/** The lines of the closing disclosure that can be estimated, under its letters. */
export function costSections(costs: DerivedCosts): { title: string; rows: CostRow[] }[] {
  const points = costs.discountPointsPercent;
  return [
    {
      title: "A. Origination Charges",
      rows: [
        {
          name: `${points === null ? "—" : Number(points.toFixed(4))}% of Loan Amount (Points)`,
          label: "Discount Points",
          cents: costs.discountPointsAmountCents,
        },
        ...costs.originationFees.map(({ key, name, amountCents }) => ({ key, name, cents: amountCents })),
      ],
    },
    {
      title: "B. Services Borrower Cannot Shop For",
      rows: [
        { name: "Appraisal Fee", cents: costs.appraisalFeeAmountCents },
        { name: "Credit Report Fee", cents: costs.creditReportFeeAmountCents },
        { name: "Flood Certificate Fee", cents: costs.floodCertificateFeeAmountCents },
        { name: "MERS Registration Fee", cents: costs.mersRegistrationFeeAmountCents },
        { name: "Tax Service", cents: costs.taxServiceFeeAmountCents },
      ],
    },
    {
      title: "C. Services Borrower Can Shop For",
      rows: [
        ...(costs.isPurchase
          ? [{ name: "Title - Document Prep Fee", cents: costs.titleDocumentPrepFeeAmountCents }]
          : []),
        { name: "Title - Lenders Title Insurance", cents: costs.lendersTitleInsuranceAmountCents },
        { name: "Title - Title Search", cents: costs.titleSearchAmountCents },
      ],
    },
    // Recording fees and transfer taxes depend on the place's own rates: they show once they were quoted.
    ...(costs.governmentFees.length > 0
      ? [
          {
            title: "E. Taxes and Other Government Fees",
            rows: costs.governmentFees.map(({ key, name, amountCents }) => ({ key, name, cents: amountCents })),
          },
        ]
      : []),
    {
      title: "F. Prepaids",
      rows: [
        { name: "Homeowner's Insurance Premium", cents: costs.prepaidInsuranceAmountCents },
        { name: "Prepaid Interest", cents: costs.prepaidInterestAmountCents },
        { name: "Property Tax", cents: costs.prepaidTaxAmountCents },
      ],
    },
    {
      title: "G. Initial Escrow Payment at Closing",
      rows: [
        {
          name: "Homeowner's Insurance",
          label: "Initial Escrow - Homeowner's Insurance",
          cents: costs.insuranceEscrowAmountCents,
        },
        { name: "Property Tax", label: "Initial Escrow - Property Tax", cents: costs.taxEscrowAmountCents },
        { name: "Aggregate Adjustment", cents: costs.aggregateAdjustmentAmountCents },
      ],
    },
  ];
}
