import { api } from "@velto/backend/convex/_generated/api";
import { useKey } from "@/lib/keys/use-key";
import { useFastQuery } from "@/lib/data/queries";
import { openCreateLpaTestLoan } from "@/app/pipeline/test-loans/open-create-lpa-test-loan";

/** Offers test loans from anywhere, where there are cases for them. */
export function LpaTestLoanShortcut() {
  const cases = useFastQuery(api.lpaDemoLoans.listCases);
  const open = () => openCreateLpaTestLoan({ cases });
  const options = { enabled: cases.length > 0 };
  useKey("Meta+K", open, options);
  useKey("Control+K", open, options);
  return null;
}
