import { api } from "@velto/backend/convex/_generated/api";
import { useSave } from "@/lib/data/use-save";
import { applyLoanAssetUpdate } from "./asset-caches";

/** Changes an asset, in its list and the loan's total at once. */
export const useUpdateLoanAsset = () =>
  useSave(api.loanAssets.update, {
    title: "Couldn't Save Asset",
    advice: "Try saving your change again.",
    show: applyLoanAssetUpdate,
  });
