import { api } from "@velto/backend/convex/_generated/api";
import type { Id } from "@velto/backend/convex/_generated/dataModel";
import type { LoanRoute } from "@velto/loan/loan-key";
import { z } from "zod";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { useAppForm } from "@/components/form/form-hook";
import { useSave } from "@/lib/data/use-save";
import { AddRecordForm } from "../finances/add-record-form";
import { applyLoanAssetInsert } from "./asset-caches";
import { openAddAsset } from "./open-add-asset";

const assetSchema = z.object({
  holderName: z.string().trim().min(1, "Enter who holds the asset."),
  accountId: z.string(),
  amount: z.number("Enter the balance.").min(0, "Enter an amount of zero or more."),
});

interface AssetDraft {
  holderName: string;
  accountId: string;
  amount: number | null;
}

export interface AddLoanAssetModalProps extends LoanRoute {
  loanId: Id<"newLoans">;
  borrowerIds: Id<"loanPeople">[];
  onCreated: (id: string) => void;
  /** What an earlier try had typed, and why it was refused. */
  initialValues?: AssetDraft;
  error?: string;
}

/** It closes at once, and comes back with the reason when the asset is refused. */
export function AddLoanAssetModal(props: AddLoanAssetModalProps) {
  const { loanId, borrowerIds, loanNumber, teamIdentifier, onCreated, initialValues, error } = props;
  const insert = useSave(api.loanAssets.insert, {
    advice: "Could not add the asset. Try again.",
    show: (store, args, pendingId) => applyLoanAssetInsert(store, args, { loanNumber, teamIdentifier }, pendingId),
    onFailure: (reason, { asset: { holderName, accountId = "", amount = null } }) =>
      openAddAsset({ ...props, initialValues: { holderName, accountId, amount }, error: reason }),
  });
  const form = useAppForm({
    defaultValues: initialValues ?? ({ holderName: "", accountId: "", amount: null } as AssetDraft),
    validators: { onDynamic: assetSchema },
    onSubmit: ({ value }) => {
      globalDialog.close();
      const asset = { ...value, amount: value.amount ?? 0, isVerified: false, type: "CheckingAccount" as const };
      void insert({ asset, borrowerIds, loanId }).then((id) => id && onCreated(id));
    },
  });
  return (
    <AddRecordForm action="Add Asset" error={error} onSubmit={() => void form.handleSubmit()}>
      <form.AppField name="holderName">
        {(field) => <field.TextField className="col-span-full" label="Holder Name" required autoComplete="off" />}
      </form.AppField>
      <form.AppField name="accountId">
        {(field) => <field.TextField label="Account ID" autoComplete="off" />}
      </form.AppField>
      <form.AppField name="amount">
        {(field) => (
          <field.NumberField label="Balance" required min={0} format={{ style: "currency", currency: "USD" }} />
        )}
      </form.AppField>
    </AddRecordForm>
  );
}
