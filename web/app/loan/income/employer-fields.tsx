import { api } from "@velto/backend/convex/_generated/api";
import { Switch, SwitchField } from "@velto/ui/components/switch";
import { Label } from "@velto/ui/components/label";
import { useFirstField } from "@velto/ui/lib/input/type-ahead";
import type { FunctionArgs } from "convex/server";
import { useId } from "react";
import { EnumCombobox } from "@/components/inputs/enum-combobox";
import { StoredDate } from "@/components/inputs/stored-fields";
import { TypedText } from "@/components/inputs/typed-text";
import { useSaveField } from "@/lib/data/use-save";
import { FieldGrid } from "./calculator-fields";
import { type Employment, patchEmployment } from "./income-caches";

type Edit = FunctionArgs<typeof api.loanEmployments.update>["update"];

const withEdit = (job: Employment, edit: Edit): Employment => ({
  ...job,
  ...edit,
  ...(edit.endDate !== undefined && { employmentStatusType: edit.endDate ? "Previous" : "Current" }),
});

/** Agencies ask whether a borrower could have asked the employer for the income. */
const RELATIONSHIPS = [
  { value: "none", label: "None" },
  { value: "special", label: "Family or Party to the Sale" },
] as const;

/** The facts of a job itself. A job that has ended no longer counts. */
export function EmployerFields({ employment }: { employment: Employment }) {
  const { _id: id, employerName, startDate, endDate, selfEmployedIndicator = false } = employment;
  const { isMainJob, isSpecialRelationship } = employment;
  const [switchId, mainId] = [useId(), useId()];
  const update = useSaveField(api.loanEmployments.update, {
    title: "Couldn't save employer",
    advice: "Try editing the field again.",
    show: (store, args) => patchEmployment(store, args.id, (job) => withEdit(job, args.update)),
    shown: () => employment,
  });
  const save = (changed: Edit) => update({ id, update: changed });
  return (
    <FieldGrid className="w-full">
      <TypedText
        ref={useFirstField(id)}
        label="Employer"
        value={employerName}
        onSave={(name) => save({ employerName: name })}
      />
      <SwitchField className="self-end pb-1.5">
        <Label htmlFor={switchId}>Self-Employed</Label>
        <Switch
          id={switchId}
          checked={selfEmployedIndicator}
          onCheckedChange={(isBusiness) => void save({ selfEmployedIndicator: isBusiness })}
        />
      </SwitchField>
      <StoredDate label="Start Date" value={startDate} onSave={(date) => save({ startDate: date })} />
      <StoredDate label="End Date" value={endDate} onSave={(date) => save({ endDate: date })} />
      <EnumCombobox
        label="Relationship"
        options={RELATIONSHIPS}
        value={isSpecialRelationship === undefined ? undefined : isSpecialRelationship ? "special" : "none"}
        onValueChange={(answer) => void save({ isSpecialRelationship: answer === "special" })}
      />
      {isMainJob !== undefined && (
        <SwitchField className="self-end pb-1.5">
          <Label htmlFor={mainId}>Main Job</Label>
          <Switch id={mainId} checked={isMainJob} onCheckedChange={(isMain) => void save({ isMainJob: isMain })} />
        </SwitchField>
      )}
    </FieldGrid>
  );
}
