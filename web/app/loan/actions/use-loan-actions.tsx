import { api } from "@velto/backend/convex/_generated/api";
import { Government16 } from "@velto/ui/components/icons/16px/government";
import { CloudUpload } from "lucide-react";
import { useFastQuery } from "@/lib/data/queries";
import { showFailure } from "@/lib/data/show-failure";
import type { LoanAction } from "./loan-action";
import { useRequestLoanPropertyTax } from "./property-tax";
import { useExportToArive } from "./use-export-to-arive";

/** What can be done with the loan now, in the order of the menu, and which of it comes first. */
export function useLoanActions(loanKey: string): { actions: LoanAction[]; primary: LoanAction | undefined } {
  const usesArive = useFastQuery(api.organizations.getMine, {}).los === "arive";
  const ariveExport = useAriveAction(loanKey);
  const propertyTax = usePropertyTaxAction(loanKey);
  const actions = [usesArive && ariveExport, propertyTax].filter((action) => !!action);
  const first: LoanAction["id"] = usesArive ? "export-to-arive" : "pull-credit";
  return { actions, primary: actions.find(({ id }) => id === first) };
}

function useAriveAction(loanKey: string): LoanAction {
  const { exportToArive, isExported, isExporting } = useExportToArive(loanKey);
  const action = {
    id: "export-to-arive",
    icon: <CloudUpload />,
    hotkey: "E",
    run: () => void exportToArive(),
  } as const;
  if (isExporting)
    return { ...action, label: "Exporting to ARIVE", disabled: true, tooltip: "Your ARIVE export is starting." };
  return isExported
    ? { ...action, label: "Open in ARIVE", tooltip: "Open this loan in ARIVE." }
    : { ...action, label: "Export to ARIVE", tooltip: "Export this loan to ARIVE." };
}

/** Not offered once the taxes are known. */
function usePropertyTaxAction(loanKey: string): LoanAction | undefined {
  const { propertyTaxAutomation: research } = useFastQuery(api.loanEscrow.get, { loanKey }).loan;
  const requestPropertyTax = useRequestLoanPropertyTax();
  const isKnown =
    research?.status === "completed" &&
    research.result?.result === "success" &&
    research.result.status !== "unavailable";
  if (isKnown) return undefined;
  const action = {
    id: "get-property-tax",
    icon: <Government16 />,
    hotkey: "T",
    run: () => {
      const failure = { title: "Error getting property tax", advice: "An unknown error occurred" };
      requestPropertyTax({ loanKey }).catch((error: unknown) => showFailure(failure, error));
    },
  } as const;
  if (research?.status !== "pending") return { ...action, label: "Get Property Tax" };
  const tooltip = "Property tax research is already running.";
  return { ...action, label: "Researching Property Taxes", disabled: true, tooltip };
}
