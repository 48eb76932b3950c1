import { api } from "@velto/backend/convex/_generated/api";
import type { Id } from "@velto/backend/convex/_generated/dataModel";
import { formatZipCode } from "@velto/utils/zip-code";
import { z } from "zod";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { useAppForm } from "@/components/form/form-hook";
import { useSave } from "@/lib/data/use-save";
import { AddRecordForm } from "../finances/add-record-form";
import { openAddProperty } from "./open-property-dialogs";
import { showNewProperty } from "./property-caches";

const propertySchema = z.object({
  streetAddress: z.string().trim().min(1, "Enter the street address."),
  city: z.string().trim().min(1, "Enter the city."),
  zip: z.string().trim().min(1, "Enter the ZIP code."),
  estimatedValue: z.number("Enter the estimated value.").min(0, "Enter an amount of zero or more."),
});

interface PropertyDraft {
  streetAddress: string;
  city: string;
  zip: string;
  estimatedValue: number | null;
}

const EMPTY: PropertyDraft = { streetAddress: "", city: "", zip: "", estimatedValue: null };

export interface AddPropertyModalProps {
  loanId: Id<"newLoans">;
  onCreated: (id: string) => void;
  /** What an earlier try had typed, and why it was refused. */
  initialValues?: PropertyDraft;
  error?: string;
}

/** It closes at once, and comes back with the reason when the property is refused. */
export function AddPropertyModal(props: AddPropertyModalProps) {
  const { loanId, onCreated, initialValues = EMPTY, error } = props;
  const insert = useSave(api.loanProperties.insert, {
    advice: "Could not add the property. Try again.",
    show: showNewProperty,
    onFailure: (reason, { property }) => openAddProperty({ ...props, initialValues: property, error: reason }),
  });
  const form = useAppForm({
    defaultValues: initialValues,
    validators: { onDynamic: propertySchema },
    onSubmit: ({ value }) => {
      globalDialog.close();
      const property = { ...value, estimatedValue: value.estimatedValue ?? 0 };
      void insert({ loanId, property }).then((id) => id && onCreated(id));
    },
  });
  return (
    <AddRecordForm action="Add Property" error={error} onSubmit={() => void form.handleSubmit()}>
      <form.AppField name="streetAddress">
        {(field) => <field.TextField className="col-span-full" label="Street Address" required autoComplete="off" />}
      </form.AppField>
      <form.AppField name="city">
        {(field) => <field.TextField label="City" required autoComplete="off" />}
      </form.AppField>
      <form.AppField name="zip">
        {(field) => (
          <field.TextField
            label="ZIP Code"
            required
            inputMode="numeric"
            maxLength={10}
            autoComplete="off"
            formatValue={formatZipCode}
          />
        )}
      </form.AppField>
      <form.AppField name="estimatedValue">
        {(field) => (
          <field.NumberField
            className="col-span-full"
            label="Estimated Value"
            required
            min={0}
            step={1000}
            format={{ style: "currency", currency: "USD" }}
          />
        )}
      </form.AppField>
    </AddRecordForm>
  );
}
