import { later } from "@/app/frame/levels";
import type { FeatureRoutes } from "@/lib/navigation/routes";

export const loanRoutes: FeatureRoutes = {
  pages: [
    later("/loans/:loanKey"),
    { ...later("/loans/:loanKey/assets"), selectionKey: "assetId" },
    later("/loans/:loanKey/borrowers/:borrowerId"),
    later("/loans/:loanKey/borrowers/:borrowerId/employer/:employerId"),
    { ...later("/loans/:loanKey/closing-costs"), selectionKey: "costsSummary" },
    later("/loans/:loanKey/credit"),
    later("/loans/:loanKey/credit/:creditRequestId"),
    later("/loans/:loanKey/documents"),
    later("/loans/:loanKey/escrow"),
    { ...later("/loans/:loanKey/findings"), selectionKey: "findingId" },
    { ...later("/loans/:loanKey/liabilities"), selectionKey: "debtId" },
    { ...later("/loans/:loanKey/real-estate"), selectionKey: "propertyId" },
    later("/loans/:loanKey/terms/:loanSetupId"),
  ],
};
