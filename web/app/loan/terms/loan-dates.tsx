import { api } from "@velto/backend/convex/_generated/api";
import { Field, FieldDescription, FieldLabel } from "@velto/ui/components/field";
import { DatePicker } from "@/components/inputs/date-picker";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { patchLoan } from "@/lib/records/patch-loan";

interface LoanDateProps {
  name: "anticipatedClosingDate" | "applicationDate";
  label: string;
  /** Stands below while there is no date. */
  otherwise?: string;
}

function LoanDate({ name, label, otherwise }: LoanDateProps) {
  const { _id: loanId, [name]: known = "" } = useFastQuery(api.loans.get);
  const save = useSave(api.loans.updateWorkspace, {
    title: `Couldn't Save the ${label}`,
    shown: () => ({ [name]: known }),
    show: (store, { [name]: date }) => patchLoan(store, loanId, { [name]: date }),
  });
  return (
    <Field>
      <FieldLabel>{label}</FieldLabel>
      <DatePicker
        label={label}
        isLive
        value={known}
        onValueChange={(date) => {
          if (date !== known) void save({ loanId, [name]: date });
        }}
      />
      {!known && otherwise && <FieldDescription>{otherwise}</FieldDescription>}
    </Field>
  );
}

/** When the loan is to close, whichever of its scenarios is chosen. Fees, prepaid items and the year's limits follow it. */
export const ClosingDate = () => (
  <LoanDate name="anticipatedClosingDate" label="Closing Date" otherwise="Counted as 45 days from today." />
);

/**
 * Without a date, the day counts on which the loan left the leads. Agencies are told the date, and officers often note
 * an application later than it was made.
 */
export function ApplicationDate() {
  const { stage, applicationDate } = useFastQuery(api.loans.get);
  return (stage !== "lead" || applicationDate) && <LoanDate name="applicationDate" label="Application Date" />;
}
