import { api } from "@velto/backend/convex/_generated/api";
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
import { useDeferredValue, useState } from "react";
import { useQuery } from "@/lib/data/queries";
import { phoneLabel, type Recipient, recipientLabel, recipientOptions } from "../recipient";

interface RecipientChooserProps {
  recipients: readonly Recipient[];
  onChange: (recipients: Recipient[]) => void;
  max: number;
  disabled: boolean;
}

export function RecipientChooser({ recipients, onChange, max, disabled }: RecipientChooserProps) {
  const [search, setSearch] = useState("");
  const query = useDeferredValue(search).trim();
  const found = useQuery(api.contacts.search, query ? { query } : "skip");
  // For a moment the people found are those for the text before: Enter would choose somebody whom nobody typed.
  const isCurrent = query === search.trim();
  const options = recipientOptions((isCurrent && found) || [], search, recipients);
  const choose = (next: Recipient[]) => {
    if (next.length > max) return;
    onChange(next);
    setSearch("");
  };
  return (
    <Combobox
      multiple
      items={options}
      filter={null}
      value={[...recipients]}
      onValueChange={choose}
      inputValue={search}
      // A typed name stays until somebody is chosen by it, also when the list closes.
      onInputValueChange={(text, { reason }) => reason === "input-change" && setSearch(text)}
      isItemEqualToValue={(a, b) => a.phoneNumber === b.phoneNumber}
      itemToStringLabel={recipientLabel}
      disabled={disabled}
    >
      <ComboboxChips>
        {recipients.map((recipient) => (
          <ComboboxChip key={recipient.phoneNumber}>{recipientLabel(recipient)}</ComboboxChip>
        ))}
        <ComboboxChipsInput
          aria-label="Recipients"
          placeholder="Name or phone number…"
          readOnly={recipients.length >= max}
          // Whoever was quicker than the search finds the list still open.
          onKeyDown={(event) => {
            if (event.key === "Enter" && search.trim() && options.length === 0) event.preventBaseUIHandler();
          }}
        />
      </ComboboxChips>
      <ComboboxPopup>
        <ComboboxEmpty>
          {search.trim() && !(isCurrent && found) ? "Searching…" : "Enter a Name or Valid Number"}
        </ComboboxEmpty>
        <ComboboxList>
          {(option: Recipient) => (
            <ComboboxItem key={option.phoneNumber} value={option}>
              <span className="truncate">{recipientLabel(option)}</span>
              {option.name && (
                <span className="ms-auto shrink-0 text-xs text-muted-foreground">{phoneLabel(option.phoneNumber)}</span>
              )}
            </ComboboxItem>
          )}
        </ComboboxList>
      </ComboboxPopup>
    </Combobox>
  );
}
