import { api } from "@velto/backend/convex/_generated/api";
import { useFastQuery } from "@/lib/data/queries";
import { GoneFromLoan } from "../gone-from-loan";
import { Amortization } from "./amortization";
import { MortgageType } from "./mortgage-type";
import { PrepaymentPenalty } from "./prepayment-penalty";
import { Tester } from "./pricing-details";
import { PricingRegion } from "./pricing-region";
import { useTerms } from "./use-terms";

interface TermsFormProps {
  loanKey: string;
  loanSetupId: string;
}

/** One scenario's terms. Each control saves what it holds; there is nothing to submit. */
export function LoanSetupTermsPageClient({ loanKey, loanSetupId }: TermsFormProps) {
  const isThere = useFastQuery(api.loanScenarios.list).some(({ _id }) => _id === loanSetupId);
  if (isThere) return <TermsForm {...{ loanKey, loanSetupId }} />;
  return (
    <GoneFromLoan loanKey={loanKey} title="Scenario Removed" description="These terms are no longer on the loan." />
  );
}

function TermsForm({ loanKey, loanSetupId }: TermsFormProps) {
  const terms = useTerms(loanSetupId);
  const products = useFastQuery(api.loanScenarioPricing.products);
  if (!terms) return null;
  return (
    <>
      <Tester loanKey={loanKey} scenarioId={loanSetupId} />
      <MortgageType terms={terms} products={products} />
      <PricingRegion terms={terms} loanKey={loanKey} products={products} />
      <Amortization terms={terms} />
      <PrepaymentPenalty terms={terms} />
    </>
  );
}
