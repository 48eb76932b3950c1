import { api } from "@velto/backend/convex/_generated/api";
import { Field, FieldDescription, FieldLabel } from "@velto/ui/components/field";
import { DatePicker } from "@/components/inputs/date-picker";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { patchLoan } from "@/lib/records/patch-loan";

/** When the loan is to close, whichever of its scenarios is chosen. Fees, prepaid items and the year's limits follow it. */
export function ClosingDate() {
  const { _id: loanId, anticipatedClosingDate = "" } = useFastQuery(api.loans.get);
  const save = useSave(api.loans.updateWorkspace, {
    title: "Couldn't Save the Closing Date",
    shown: () => ({ anticipatedClosingDate }),
    show: (store, { anticipatedClosingDate: date }) => patchLoan(store, loanId, { anticipatedClosingDate: date }),
  });
  return (
    <Field>
      <FieldLabel>Closing Date</FieldLabel>
      <DatePicker
        label="Closing Date"
        isLive
        value={anticipatedClosingDate}
        onValueChange={(date) => {
          if (date !== anticipatedClosingDate) void save({ loanId, anticipatedClosingDate: date });
        }}
      />
      {!anticipatedClosingDate && <FieldDescription>Counted as 45 days from today.</FieldDescription>}
    </Field>
  );
}
