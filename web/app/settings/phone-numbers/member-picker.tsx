import { Field, FieldDescription, FieldLabel } from "@velto/ui/components/field";
import { SelectButton } from "@velto/ui/components/select";
import { OptionPicker } from "@/components/inputs/option-picker";
import type { NumberMember } from "./number-caches";

interface MemberPickerProps {
  members: readonly NumberMember[];
  value: NumberMember | null;
  onChange: (member: NumberMember) => void;
  description?: string;
}

/** Chooses the member who gets a number. */
export function MemberPicker({ members, value, onChange, description }: MemberPickerProps) {
  const options = members.map((member) => ({ ...member, label: member.fullName || member.email, value: member._id }));
  const chosen = options.find(({ _id }) => _id === value?._id);
  return (
    <Field className="w-full">
      <FieldLabel>Assign To</FieldLabel>
      <OptionPicker
        label="Assign To"
        searchLabel="Search People"
        placeholder="Search People…"
        noneFound="No Available People"
        options={options}
        value={chosen?.value}
        onValueChange={(_id, member) => onChange(member)}
        trigger={<SelectButton />}
      >
        {chosen?.label ?? <span className="text-muted-foreground">Select a Person…</span>}
      </OptionPicker>
      {description && <FieldDescription>{description}</FieldDescription>}
    </Field>
  );
}
