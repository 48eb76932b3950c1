import type { Id } from "@velto/backend/convex/_generated/dataModel";
import {
  Combobox,
  ComboboxChip,
  ComboboxChips,
  ComboboxChipsInput,
  ComboboxEmpty,
  ComboboxItem,
  ComboboxList,
  ComboboxPopup,
} from "@velto/ui/components/combobox";
import { Field, FieldError, FieldLabel } from "@velto/ui/components/field";
import { personName } from "../person-name";
import { type Borrower, MAX_BORROWERS } from "./pull-credit-form";

interface BorrowersFieldProps {
  borrowers: readonly Borrower[];
  chosenIds: readonly Id<"loanPeople">[];
  onChange: (ids: Id<"loanPeople">[]) => void;
  disabled: boolean;
  error: string | undefined;
}

/** Whose credit is pulled. One report covers two people at most. */
export function BorrowersField({ borrowers, chosenIds, onChange, disabled, error }: BorrowersFieldProps) {
  const chosen = chosenIds.flatMap((id) => borrowers.find(({ _id }) => _id === id) ?? []);
  const isFull = chosen.length >= MAX_BORROWERS;
  return (
    <Field invalid={error !== undefined}>
      <FieldLabel>Borrowers</FieldLabel>
      <Combobox
        multiple
        disabled={disabled}
        items={borrowers}
        itemToStringLabel={personName}
        value={chosen}
        onValueChange={(next: Borrower[]) => {
          if (next.length <= MAX_BORROWERS) onChange(next.map(({ _id }) => _id));
        }}
      >
        <ComboboxChips>
          {chosen.map((borrower) => (
            <ComboboxChip key={borrower._id}>{personName(borrower)}</ComboboxChip>
          ))}
          <ComboboxChipsInput
            aria-label="Select borrowers"
            placeholder={chosen.length === 0 ? "Select borrowers…" : undefined}
            // Here it picks a borrower. Where there is none to pick it must not order a report instead.
            onKeyDown={(event) => event.key === "Enter" && event.preventDefault()}
          />
        </ComboboxChips>
        <ComboboxPopup>
          <ComboboxEmpty>No borrowers found.</ComboboxEmpty>
          <ComboboxList>
            {(borrower: Borrower) => (
              <ComboboxItem key={borrower._id} value={borrower} disabled={isFull && !chosen.includes(borrower)}>
                {personName(borrower)}
              </ComboboxItem>
            )}
          </ComboboxList>
        </ComboboxPopup>
      </Combobox>
      <FieldError match={error !== undefined}>{error}</FieldError>
    </Field>
  );
}
