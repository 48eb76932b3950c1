import { api } from "@velto/backend/convex/_generated/api";
import type { Id } from "@velto/backend/convex/_generated/dataModel";
import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import { toastManager } from "@velto/ui/components/toast";
import { useMutation } from "convex/react";
import { useRef, useState } from "react";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { optimistic } from "@/lib/data/optimistic";
import { newPendingImport, optimisticallyInsertMismoLoan } from "./insert-mismo-loan";
import { openOrOffer } from "@/lib/navigation/open-or-offer";
import { useRouter } from "@/lib/navigation/router-context";
import { openMismoImport } from "@/app/pipeline/entry/open-mismo-import";
import { showFailure } from "@/lib/data/show-failure";

interface LoanImport {
  file: File;
  loan: Mismo34Loan;
  xml: string;
  leadSourceId: Id<"leadProviders">;
  fromEncompass?: string | undefined;
}

/** Sends the file and lets the member go on; the loan opens when it is stored, or a notice leads to it. */
export function useImportLoan() {
  const [isImporting, setIsImporting] = useState(false);
  const running = useRef(false);
  const send = useMutation(api.mismo.importNativeLoan);
  const router = useRouter();

  const importLoan = async ({ file, loan, xml, leadSourceId, fromEncompass }: LoanImport): Promise<void> => {
    // A second click comes before the next render.
    if (running.current) return;
    running.current = true;
    setIsImporting(true);
    globalDialog.close();
    const pending = newPendingImport();
    const page = router.pathname();
    const failure = `import-failure ${file.name} ${file.size} ${file.lastModified}`;
    try {
      const { identifier, notes } = await send.withOptimisticUpdate(
        optimistic((store) => optimisticallyInsertMismoLoan(store, loan, leadSourceId, pending)),
      )({ leadProviderId: leadSourceId, xml, fromEncompass });
      // Its "Retry" would store the same loan a second time.
      toastManager.close(failure);
      // Also in the loan's log: an officer who goes by the file's own figures has to know where this one differs.
      if (notes.length > 0)
        toastManager.add({
          type: "info",
          title: `Compare ${identifier} With Its File`,
          description: notes.join(" "),
        });
      openOrOffer(router, page, `/loans/${encodeURIComponent(identifier)}`, `${identifier} Imported`);
    } catch (error) {
      const told = { title: "Unable to Import Loan", advice: "Unable to import this loan. Try again." };
      showFailure(told, error, {
        id: failure,
        run: () => openMismoImport({ file, initialLeadSourceId: leadSourceId, fromEncompass }),
      });
    } finally {
      running.current = false;
      setIsImporting(false);
    }
  };
  return { importLoan, isImporting };
}
