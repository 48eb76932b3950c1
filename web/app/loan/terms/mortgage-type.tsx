import { Frame, FramePanel, FrameTitle } from "@velto/ui/components/frame";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { ProductCombobox, type ProductOption } from "../summary/product-combobox";
import { ApplicationDate, ClosingDate } from "./loan-dates";
import { ChoiceControl, ControlGrid, DOLLARS, NumberControl, RegionFault, WHOLE_DOLLARS } from "./controls";
import type { Terms } from "./use-terms";

const loanPurposeItems = [
  { label: "Rate & Term", value: "refi" },
  { label: "Cash Out", value: "refiCashOut" },
  { label: "Purchase", value: "purchase" },
] as const;

const occupancyItems = [
  { label: "Primary Residence", value: "primary" },
  { label: "Second Home", value: "secondary" },
  { label: "Investment", value: "investment" },
] as const;

const lienItems = [
  { label: "First Lien", value: "FirstLien" },
  { label: "Second Lien", value: "SecondLien" },
] as const;

/** Asked for VA loans, whose upfront fee it changes. */
const earlierLoanItems = [
  { label: "None", value: "none" },
  { label: "Yes", value: "other" },
] as const;
const replacedLoanItems = [...earlierLoanItems, { label: "Yes, Refinanced Now", value: "replaced" }] as const;

const DOLLAR_STEPS = { format: WHOLE_DOLLARS, step: 5000, smallStep: 1000, largeStep: 10_000 };

const CREDIT_STEPS = { min: 0, format: DOLLARS, step: 500, smallStep: 100, largeStep: 1000 };

export function MortgageType({ terms, products }: { terms: Terms; products: readonly ProductOption[] }) {
  const { scenario, faults } = terms;
  const save = (input: Parameters<Terms["save"]>[1]) => terms.save("mortgage", input);
  return (
    <Frame id="mortgage-type" aria-label="Mortgage Type">
      <FrameTitle>Mortgage Type</FrameTitle>
      <FramePanel>
        <ControlGrid>
          <ChoiceControl
            label="Loan Purpose"
            choices={loanPurposeItems}
            value={scenario.refiOrPurchase}
            onChoose={(refiOrPurchase) => void save({ refiOrPurchase })}
          />
          <Field>
            <FieldLabel>Product</FieldLabel>
            <ProductCombobox
              products={products}
              value={scenario.internalProductId}
              knownName={scenario.productName}
              onValueChange={(internalProductId) => void save({ internalProductId })}
            />
          </Field>
          <ChoiceControl
            label="Occupancy"
            placeholder="Select occupancy…"
            choices={occupancyItems}
            value={scenario.occupancy}
            onChoose={(occupancy) => void save({ occupancy })}
          />
          <ChoiceControl
            label="Lien Position"
            placeholder="Select lien position…"
            choices={lienItems}
            value={lienItems.find(({ value }) => value === scenario.lienPriorityType)?.value}
            onChoose={(lienPriorityType) => void save({ lienPriorityType })}
          />
          <NumberControl
            label="Loan Amount"
            {...DOLLAR_STEPS}
            value={scenario.loanAmount}
            onCommit={(loanAmount) => save({ loanAmount: loanAmount ?? 0 })}
          />
          {scenario.refiOrPurchase === "purchase" && (
            <>
              <NumberControl
                label="Purchase Price"
                {...DOLLAR_STEPS}
                min={scenario.loanAmount}
                value={scenario.purchasePrice}
                onCommit={(purchasePrice) => save({ purchasePrice: purchasePrice ?? 0 })}
              />
              <NumberControl
                label="Seller Credit"
                {...CREDIT_STEPS}
                value={scenario.sellerCredit}
                onCommit={(sellerCredit) => save({ sellerCredit: sellerCredit ?? 0 })}
              />
            </>
          )}
          {/* From loan files. Out of sight it could never be corrected. */}
          {scenario.otherCredits !== undefined && (
            <NumberControl
              label="Other Credits"
              {...CREDIT_STEPS}
              value={scenario.otherCredits}
              onCommit={(otherCredits) => save({ otherCredits: otherCredits ?? 0 })}
            />
          )}
          {scenario.program?.family === "va" && (
            <ChoiceControl
              label="Earlier VA Loan"
              choices={scenario.refiOrPurchase === "refi" ? replacedLoanItems : earlierLoanItems}
              value={scenario.earlierVaLoan}
              onChoose={(earlierVaLoan) => void save({ earlierVaLoan })}
            />
          )}
          <ClosingDate />
          <ApplicationDate />
        </ControlGrid>
        <RegionFault>{faults.mortgage}</RegionFault>
      </FramePanel>
    </Frame>
  );
}
