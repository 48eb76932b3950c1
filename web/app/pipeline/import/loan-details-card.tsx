import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import { formatZipCode } from "@velto/utils/zip-code";
import { Facts, FactsSection } from "./facts";
import { capitalize, formatAddress, formatType, formatUsd } from "./loan-file-texts";
import { PreviewCard } from "./preview-card";

const PURPOSES = { purchase: "Purchase", refi: "Refinance", refiCashOut: "Cash-Out Refinance" };

export function LoanDetailsCard({ loan }: { loan: Mismo34Loan }) {
  const { loanSetup, subjectProperty, assets, debts, properties } = loan;
  const { interestRate, termInMonths, refiOrPurchase } = loanSetup;
  return (
    <PreviewCard title="Loan Details">
      <div className="pb-4">
        <Facts
          facts={[
            ["Loan Amount", formatUsd(loanSetup.loanAmount)],
            ["Interest Rate", interestRate === undefined ? undefined : `${interestRate}%`],
            ["Term", termInMonths === undefined ? undefined : `${termInMonths} months`],
            ["Purpose", refiOrPurchase && PURPOSES[refiOrPurchase]],
            ["Program", capitalize(loanSetup.programProvider)],
            ["Occupancy", capitalize(loanSetup.occupancy)],
            ["Address", subjectProperty && <PropertyAddress property={subjectProperty} />],
            ["Property Value", formatUsd(subjectProperty?.appraisedValue ?? subjectProperty?.estimatedValue)],
          ]}
        />
      </div>
      <FactsSection
        title="Assets"
        empty="No assets in this file."
        count={assets.length}
        groups={() =>
          assets.map(({ type, holderName, amount }) => [
            ["Type", formatType(type)],
            ["Institution", holderName],
            ["Balance", formatUsd(amount)],
          ])
        }
      />
      <FactsSection
        title="Liabilities"
        empty="No liabilities in this file."
        count={debts.length}
        groups={() =>
          debts.map(({ holderName, type, balance, monthlyPayment }) => [
            ["Creditor", holderName],
            ["Type", formatType(type)],
            ["Balance", formatUsd(balance)],
            ["Monthly Payment", formatUsd(monthlyPayment)],
          ])
        }
      />
      {properties.length > 0 && (
        <FactsSection
          title="Real Estate"
          count={properties.length}
          groups={() =>
            properties.map((property) => [
              ["Address", formatAddress(property)],
              ["Value", formatUsd(property.estimatedValue)],
            ])
          }
        />
      )}
    </PreviewCard>
  );
}

function PropertyAddress({ property }: { property: NonNullable<Mismo34Loan["subjectProperty"]> }) {
  const { streetAddress, city, state, zip } = property;
  const place = [city, state?.toUpperCase(), zip && formatZipCode(zip)].filter(Boolean).join(", ");
  if (!streetAddress && !place) return "Not provided";
  return (
    <>
      {streetAddress}
      {streetAddress && place && <br />}
      {place}
    </>
  );
}
