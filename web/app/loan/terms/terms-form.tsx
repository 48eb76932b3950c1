import { api } from "@velto/backend/convex/_generated/api";
import { useFastQuery } from "@/lib/data/queries";
import { Amortization } from "./amortization";
import { MortgageType } from "./mortgage-type";
import { PrepaymentPenalty } from "./prepayment-penalty";
import { Tester } from "./pricing-details";
import { PricingRegion } from "./pricing-region";
import { useTerms } from "./use-terms";

/** One scenario's terms. Each control saves what it holds; there is nothing to submit. */
export function LoanSetupTermsPageClient({ loanKey, loanSetupId }: { loanKey: string; loanSetupId: string }) {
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
