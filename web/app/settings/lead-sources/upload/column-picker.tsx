import {
  Combobox,
  ComboboxClear,
  ComboboxEmpty,
  ComboboxInput,
  ComboboxItem,
  ComboboxList,
  ComboboxPopup,
  ComboboxTrigger,
  ComboboxValue,
} from "@velto/ui/components/combobox";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { SelectButton } from "@velto/ui/components/select";

const NONE_FOUND = "No columns found.";

interface ColumnsPickerProps {
  columnNames: readonly string[];
  value: readonly string[];
  onValueChange: (columns: string[]) => void;
}

/** The columns that fill a field, in order of preference. */
export function ColumnsPicker({ columnNames, value, onValueChange }: ColumnsPickerProps) {
  return (
    <Combobox<string, true> multiple items={columnNames} value={[...value]} onValueChange={onValueChange}>
      <ComboboxTrigger render={<SelectButton size="sm" className="w-full" />}>
        <ComboboxValue>
          {(columns: string[]) =>
            columns.length > 0 ? (
              <span className="truncate">{columns.join(", ")}</span>
            ) : (
              <span className="text-muted-foreground">Not Mapped</span>
            )
          }
        </ComboboxValue>
      </ComboboxTrigger>
      <ColumnsPopup />
    </Combobox>
  );
}

function ColumnsPopup() {
  return (
    <ComboboxPopup>
      <ComboboxInput showTrigger={false} placeholder="Search Columns…" aria-label="Search columns" />
      <ComboboxEmpty>{NONE_FOUND}</ComboboxEmpty>
      <ComboboxList>
        {(column: string) => (
          <ComboboxItem key={column} value={column}>
            {column}
          </ComboboxItem>
        )}
      </ComboboxList>
    </ComboboxPopup>
  );
}

interface ColumnPickerProps {
  columnNames: readonly string[];
  value: string | undefined;
  onValueChange: (column: string | undefined) => void;
}

export function ColumnPicker({ columnNames, value, onValueChange }: ColumnPickerProps) {
  return (
    <Combobox<string>
      items={columnNames}
      value={value ?? null}
      onValueChange={(column) => onValueChange(column ?? undefined)}
    >
      <ClearableTrigger placeholder="Select a CSV Column…" isFilled={value !== undefined} />
      <ColumnsPopup />
    </Combobox>
  );
}

export interface MemberOption {
  value: string;
  label: string;
}

interface MemberPickerProps {
  members: readonly MemberOption[];
  value: string | undefined;
  onValueChange: (membershipId: string | undefined) => void;
}

export function MemberPicker({ members, value, onValueChange }: MemberPickerProps) {
  return (
    <Combobox<MemberOption>
      items={members}
      value={members.find((member) => member.value === value) ?? null}
      onValueChange={(member) => onValueChange(member?.value)}
    >
      <ClearableTrigger placeholder="Select a Member…" isFilled={value !== undefined} />
      <ComboboxPopup>
        <ComboboxInput showTrigger={false} placeholder="Search Members…" aria-label="Search members" />
        <ComboboxEmpty>No Members Found</ComboboxEmpty>
        <ComboboxList>
          {(member: MemberOption) => (
            <ComboboxItem key={member.value} value={member}>
              {member.label}
            </ComboboxItem>
          )}
        </ComboboxList>
      </ComboboxPopup>
    </Combobox>
  );
}

type ClearableTriggerProps = {
  placeholder: string;
  isFilled: boolean;
};

function ClearableTrigger({ placeholder, isFilled }: ClearableTriggerProps) {
  return (
    <div className="relative w-full">
      <ComboboxTrigger render={<SelectButton className="w-full" />}>
        <span className={isFilled ? "block truncate pe-7" : undefined}>
          <ComboboxValue placeholder={placeholder} />
        </span>
      </ComboboxTrigger>
      {isFilled && (
        <ComboboxClear
          aria-label="Clear"
          className="absolute end-8 top-1/2 inline-flex size-6 -translate-y-1/2 items-center justify-center rounded-md opacity-60 outline-none hover:opacity-100 focus-visible:ring-2 focus-visible:ring-ring"
        >
          <Cross aria-hidden="true" className="size-3.5" />
        </ComboboxClear>
      )}
    </div>
  );
}
