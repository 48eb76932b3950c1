import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import { useRef, useState } from "react";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { followLink } from "@/lib/navigation/location";

/** Hands the loan over to ARIVE, or opens it there once it has. */
export function useExportToArive(loanKey: string) {
  const { ariveLoanId } = useFastQuery(api.loans.workspace, { loanKey });
  const config = useFastQuery(api.ariveConfigs.getMine, {});
  const [isExporting, setIsExporting] = useState(false);
  // Two quick presses come before the next drawing.
  const isUnderWay = useRef(false);
  const startExport = useSave(api.zapierSubscriptions.kickoffLoanExport, {
    title: "Try Exporting to ARIVE Again",
    advice: "The export could not start. Try again.",
  });

  const openInArive = (loanId: string) => {
    const portal = config?.portalUrl?.replace(/\/+$/, "");
    if (portal && /^https?:\/\//.test(portal))
      return followLink(`${portal}/app/loans/${encodeURIComponent(loanId)}/loan-info`);
    toastManager.add({
      type: "error",
      title: "Add Your ARIVE Portal URL",
      description: "Ask your admin to configure the ARIVE portal URL, then try again.",
    });
  };
  const exportToArive = async (): Promise<void> => {
    if (isUnderWay.current) return;
    if (ariveLoanId) return openInArive(ariveLoanId);
    isUnderWay.current = true;
    setIsExporting(true);
    const result = await startExport({ loanKey });
    isUnderWay.current = false;
    setIsExporting(false);
    if (result !== undefined) toastManager.add({ type: "success", title: "ARIVE Export Started" });
  };
  return { exportToArive, isExported: ariveLoanId !== undefined, isExporting };
}
