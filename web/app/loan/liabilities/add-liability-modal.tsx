import { api } from "@velto/backend/convex/_generated/api";
import type { Id } from "@velto/backend/convex/_generated/dataModel";
import { z } from "zod";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { useAppForm } from "@/components/form/form-hook";
import { useSave } from "@/lib/data/use-save";
import { AddRecordForm } from "../finances/add-record-form";
import { showNewLiability } from "./liability-caches";
import { openAddLiability } from "./open-add-liability";

const wholeDollars = (missing: string) =>
  z.number(missing).min(0, "Enter an amount of zero or more.").int("Enter whole dollars.");

const liabilitySchema = z.object({
  holderName: z.string().trim().min(1, "Enter the creditor."),
  accountId: z.string(),
  balance: wholeDollars("Enter the balance."),
  monthlyPayment: wholeDollars("Enter the monthly payment."),
});

interface LiabilityDraft {
  holderName: string;
  accountId: string;
  balance: number | null;
  monthlyPayment: number | null;
}

const EMPTY: LiabilityDraft = { holderName: "", accountId: "", balance: null, monthlyPayment: null };

export interface AddLiabilityModalProps {
  loanId: Id<"newLoans">;
  borrowerIds: Id<"loanPeople">[];
  onCreated: (id: string) => void;
  /** What an earlier try had typed, and why it was refused. */
  initialValues?: LiabilityDraft;
  error?: string;
}

/** It closes at once, and comes back with the reason when the liability is refused. */
export function AddLiabilityModal(props: AddLiabilityModalProps) {
  const { loanId, borrowerIds, onCreated, initialValues = EMPTY, error } = props;
  const insert = useSave(api.loanLiabilities.insert, {
    advice: "Could not add the liability. Try again.",
    show: showNewLiability,
    onFailure: (reason, { liability: { holderName, accountId = "", balance = null, monthlyPayment = null } }) =>
      openAddLiability({
        ...props,
        initialValues: { holderName, accountId, balance, monthlyPayment },
        error: reason,
      }),
  });
  const form = useAppForm({
    defaultValues: initialValues,
    validators: { onDynamic: liabilitySchema },
    onSubmit: ({ value }) => {
      globalDialog.close();
      const amounts = { balance: value.balance ?? 0, monthlyPayment: value.monthlyPayment ?? 0 };
      const liability = { ...value, ...amounts, type: "Revolving" as const };
      void insert({ borrowerIds, liability, loanId }).then((id) => id && onCreated(id));
    },
  });
  return (
    <AddRecordForm
      action="Add Liability"
      error={error}
      disabled={borrowerIds.length === 0}
      onSubmit={() => void form.handleSubmit()}
    >
      <form.AppField name="holderName">
        {(field) => <field.TextField className="col-span-full" label="Creditor" required autoComplete="off" />}
      </form.AppField>
      <form.AppField name="accountId">
        {(field) => <field.TextField className="col-span-full" label="Account ID" autoComplete="off" />}
      </form.AppField>
      <form.AppField name="balance">{(field) => <field.NumberField label="Balance" required min={0} />}</form.AppField>
      <form.AppField name="monthlyPayment">
        {(field) => <field.NumberField label="Monthly Payment" required min={0} />}
      </form.AppField>
    </AddRecordForm>
  );
}
