import { preloadable } from "@/lib/data/preloadable";
import { LoanPageClient } from "./loan-page-client";

/** One loan at a glance. */
export const LoanPage = preloadable(function LoanPage({ params: { loanKey } }: { params: { loanKey: string } }) {
  return <LoanPageClient key={loanKey} loanKey={loanKey} />;
});
