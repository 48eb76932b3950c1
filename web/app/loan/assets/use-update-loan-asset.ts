import { api } from "@velto/backend/convex/_generated/api";
import { useSaveField } from "@/lib/data/use-save";
import { shownRecord } from "@/lib/records/shown-record";
import { applyLoanAssetUpdate, patchAsset } from "./asset-caches";

/** Changes an asset, in its list and the loan's total at once. */
export const useUpdateLoanAsset = () =>
  useSaveField(api.loanAssets.update, {
    title: "Couldn't Save Asset",
    advice: "Try saving your change again.",
    show: applyLoanAssetUpdate,
    shown: ({ id }) => shownRecord(patchAsset, id),
  });
