import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { DialogBody } from "@velto/ui/components/dialog";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { copyText } from "@/lib/copy-text";
import { useQuery } from "@/lib/data/queries";
import { useKey } from "@/lib/keys/use-key";

interface Inspected {
  loanKey: string;
  scenarioId: string;
}

/** Shows what a scenario is priced on, to explain a figure. */
export function Tester(inspected: Inspected) {
  const open = (title: string, fees: boolean) =>
    globalDialog.openWithPayload({ title, size: "5xl", content: <PricingDetails {...inspected} fees={fees} /> });
  // In a text field the first of these keys pastes.
  useKey("Mod+V", () => open("Working Pricing", false));
  useKey("Mod+Shift+V", () => open("Working Fees", true));
  return null;
}

export function PricingDetails({ loanKey, scenarioId, fees = false }: Inspected & { fees?: boolean }) {
  const workingFees = useQuery(api.loanFees.working, fees ? { loanKey, scenarioId } : "skip");
  const workingPricing = useQuery(api.loanScenarioPricing.get, fees ? "skip" : { scenarioId });
  const shown = fees ? workingFees : workingPricing;
  const text = shown === undefined ? "" : JSON.stringify(shown, null, 2);
  return (
    <DialogBody>
      <Button variant="ghost" size="sm" onClick={() => void copyText(text)}>
        Copy
      </Button>
      <pre className="overflow-x-auto p-2 font-mono text-xs/5">{text}</pre>
    </DialogBody>
  );
}
