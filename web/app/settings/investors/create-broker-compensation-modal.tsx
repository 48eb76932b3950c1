import { api } from "@velto/backend/convex/_generated/api";
import { stateItems, states } from "@velto/definitions/us-states";
import { type CompensationTerms, compensationFaults, coveredStates } from "@velto/pricing/broker-compensation";
import { DialogBody, DialogFooter } from "@velto/ui/components/dialog";
import { z } from "zod";
import { CancelButton, useCloseDialog } from "@/app/frame/dialogs/global-dialog";
import { DialogForm } from "@/components/form/dialog-form";
import { formatFieldErrors } from "@/components/form/format-field-errors";
import { useAppForm } from "@/components/form/form-hook";
import { useFastQuery } from "@/lib/data/queries";
import { type Agreement, useInsertBrokerComp } from "./compensation-writes";

export interface CreateBrokerCompensationModalProps {
  investorNmlsId: string;
  /** The agreement that the new one replaces. */
  agreement?: Agreement;
}

interface AgreementValues {
  /** Empty for all teams. */
  teamIdentifier: string;
  states: string[];
  applyForPurchase: boolean;
  applyForRefinance: boolean;
  compensation: number | null;
  minimumCompensation: number | null;
  maximumCompensation: number | null;
  additionalCompensation: number | null;
}

const getAgreementValues = (agreement?: Agreement): AgreementValues => ({
  teamIdentifier: agreement?.teamIdentifier ?? "",
  states: agreement && !agreement.appliesToAllStates ? coveredStates(agreement) : [...states],
  applyForPurchase: agreement?.applyForPurchase ?? true,
  applyForRefinance: agreement?.applyForRefinance ?? true,
  compensation: agreement?.compensation ?? 0,
  minimumCompensation: agreement?.minimumCompensation ?? 0,
  maximumCompensation: agreement?.maximumCompensation ?? 0,
  additionalCompensation: agreement?.additionalCompensation ?? 0,
});

const termsOf = (values: AgreementValues): CompensationTerms => ({
  states: Object.fromEntries(states.map((state) => [state, values.states.includes(state)])),
  applyForPurchase: values.applyForPurchase,
  applyForRefinance: values.applyForRefinance,
  compensation: values.compensation ?? Number.NaN,
  minimumCompensation: values.minimumCompensation ?? Number.NaN,
  maximumCompensation: values.maximumCompensation ?? Number.NaN,
  additionalCompensation: values.additionalCompensation ?? Number.NaN,
});

const agreementSchema = z.custom<AgreementValues>().superRefine((values, context) => {
  for (const { field, message } of compensationFaults(termsOf(values)))
    context.addIssue({ code: "custom", path: [field], message });
});

const DOLLARS = {
  min: 0,
  step: 100,
  largeStep: 1000,
  smallStep: 1,
  format: { style: "currency", currency: "USD" },
} as const;

/** Agreements are replaced, never changed, so that the terms of earlier loans can be looked up. */
export function CreateBrokerCompensationModal({ investorNmlsId, agreement }: CreateBrokerCompensationModalProps) {
  const closeDialog = useCloseDialog();
  const teams = useFastQuery(api.teams.getMine, {});
  const { insertBrokerComp } = useInsertBrokerComp();
  const form = useAppForm({
    defaultValues: getAgreementValues(agreement),
    validators: { onDynamic: agreementSchema },
    onSubmit: async ({ value }) => {
      const id = await insertBrokerComp({
        ...termsOf(value),
        investorNmlsId,
        effectiveDate: new Date().toISOString(),
        teamIdentifier: value.teamIdentifier || undefined,
        replacesId: agreement?._id,
      });
      if (id !== undefined) closeDialog();
    },
  });
  const teamItems = [
    { label: "All Teams", value: "" },
    ...teams.map(({ name, identifier }) => ({ label: name, value: identifier })),
  ];
  return (
    <DialogForm onSubmit={() => form.handleSubmit()}>
      <DialogBody className="flex flex-col gap-5">
        <form.AppField name="teamIdentifier">
          {(field) => <field.SelectField label="Team" items={teamItems} itemToStringValue={({ value }) => value} />}
        </form.AppField>
        <form.AppField name="states">
          {(field) => (
            <div className="flex flex-col gap-2">
              <field.ChipsField label="States" items={stateItems} />
              <FieldAlert errors={field.state.meta.errors} />
            </div>
          )}
        </form.AppField>
        <form.AppField name="applyForPurchase">
          {(field) => <field.SwitchField label="Applies to Purchase Loans" />}
        </form.AppField>
        <form.AppField name="applyForRefinance">
          {(field) => (
            <div className="flex flex-col gap-2">
              <field.SwitchField label="Applies to Refinance Loans" />
              <FieldAlert errors={field.state.meta.errors} />
            </div>
          )}
        </form.AppField>
        <form.AppField name="compensation">
          {(field) => (
            <field.NumberField
              label="Compensation"
              description="Percentage of the loan amount."
              required
              min={0}
              step={0.125}
              largeStep={0.5}
              smallStep={0.001}
              format={{
                style: "unit",
                unit: "percent",
                unitDisplay: "narrow",
                minimumFractionDigits: 3,
                maximumFractionDigits: 3,
              }}
            />
          )}
        </form.AppField>
        <form.AppField name="minimumCompensation">
          {(field) => <field.NumberField label="Minimum Compensation" {...DOLLARS} />}
        </form.AppField>
        <form.AppField name="maximumCompensation">
          {(field) => <field.NumberField label="Maximum Compensation" description="0 means no maximum." {...DOLLARS} />}
        </form.AppField>
        <form.AppField name="additionalCompensation">
          {(field) => (
            <field.NumberField
              label="Additional Compensation"
              description="Flat amount added before the minimum & maximum."
              {...DOLLARS}
            />
          )}
        </form.AppField>
      </DialogBody>
      <DialogFooter>
        <CancelButton />
        <form.AppForm>
          <form.SubscribeButton label={agreement ? "Save Agreement" : "Create Agreement"} />
        </form.AppForm>
      </DialogFooter>
    </DialogForm>
  );
}

/** For controls that don't show their own errors. */
function FieldAlert({ errors }: { errors: Parameters<typeof formatFieldErrors>[0] }) {
  if (errors.length === 0) return null;
  return (
    <p role="alert" className="text-xs text-destructive-foreground">
      {formatFieldErrors(errors)}
    </p>
  );
}
