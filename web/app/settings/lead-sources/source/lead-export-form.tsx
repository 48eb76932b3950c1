import { Button } from "@velto/ui/components/button";
import { DialogBody, DialogFooter } from "@velto/ui/components/dialog";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { Text } from "@velto/ui/components/text";
import { useState } from "react";
import { DialogForm } from "@/components/form/dialog-form";
import { DateInput } from "@/components/inputs/date-input";
import type { LeadSource } from "../lead-source-writes";
import { lastThirtyDays } from "./export-dates";
import { useStartExport } from "./lead-export-writes";
import type { ExportDates } from "./open-lead-export";

interface LeadExportFormProps {
  leadProvider: LeadSource;
  onDone: () => void;
  initialDates?: ExportDates | undefined;
}

/** While a year is typed, the field holds years such as 0002. */
const EARLIEST = "1000-01-01";

export function LeadExportForm({ leadProvider, onDone, initialDates }: LeadExportFormProps) {
  const [dates, setDates] = useState(() => initialDates ?? lastThirtyDays(new Date()));
  const start = useStartExport(leadProvider);
  const submit = () => {
    start(dates);
    onDone();
  };
  return (
    <DialogForm noValidate={false} onSubmit={submit}>
      <DialogBody className="flex flex-col gap-4">
        <div className="grid grid-cols-2 gap-4">
          <Field>
            <FieldLabel>Start Date</FieldLabel>
            <DateInput
              required
              min={EARLIEST}
              max={dates.endDate}
              value={dates.startDate}
              onValueChange={(startDate) => setDates({ ...dates, startDate })}
            />
          </Field>
          <Field>
            <FieldLabel>End Date</FieldLabel>
            <DateInput
              required
              min={dates.startDate}
              value={dates.endDate}
              onValueChange={(endDate) => setDates({ ...dates, endDate })}
            />
          </Field>
        </div>
        <Text>Dates use the application's creation time. Download the CSV from Recent Exports when it is ready.</Text>
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" onClick={onDone}>
          Cancel
        </Button>
        <Button type="submit">Start Export</Button>
      </DialogFooter>
    </DialogForm>
  );
}
