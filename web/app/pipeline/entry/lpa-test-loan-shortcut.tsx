import { api } from "@velto/backend/convex/_generated/api";
import { holdsTypedText } from "@velto/ui/hooks/use-typed-guard";
import { useWindowShortcut } from "@/lib/keys/use-window-shortcut";
import { useFastQuery } from "@/lib/data/queries";
import { openCreateLpaTestLoan } from "@/app/pipeline/test-loans/create-lpa-test-loan-modal";

const isModK = ({ key, metaKey, ctrlKey, altKey, shiftKey }: KeyboardEvent) =>
  key.toLowerCase() === "k" && (metaKey || ctrlKey) && !altKey && !shiftKey;

/** Offers test loans from anywhere, where there are cases for them. */
export function LpaTestLoanShortcut() {
  const cases = useFastQuery(api.lpaDemoLoans.listCases);
  useWindowShortcut(
    (event) => cases.length > 0 && isModK(event) && !holdsTypedText(),
    () => openCreateLpaTestLoan({ cases }),
  );
  return null;
}
