import {
  Combobox,
  ComboboxChip,
  ComboboxChips,
  ComboboxChipsInput,
  ComboboxCollection,
  ComboboxEmpty,
  ComboboxGroup,
  ComboboxItem,
  ComboboxList,
  ComboboxPopup,
} from "@velto/ui/components/combobox";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { type ReactNode, useState } from "react";
import { useFieldBinding } from "./binding";
import { type ChipsItem, DESELECT_ALL, isAllChosen, nextSelection, SELECT_ALL } from "./chips-selection";

type ItemGroup = { value: string; items: readonly ChipsItem[] };

const REMOVING_KEYS = ["Backspace", "Delete"];

/** Whether the change comes from a chip's own button or from a key that removes chips. */
const isRemoval = ({ reason, event }: { reason: string; event: Event }) =>
  reason === "chip-remove-press" || (event instanceof KeyboardEvent && REMOVING_KEYS.includes(event.key));

export type ChipsFieldProps = { label: ReactNode; items: readonly ChipsItem[] };

/** Several items of a list, each shown as a chip; a full selection is a single chip. */
export function ChipsField({ label, items }: ChipsFieldProps) {
  const { value: stored, change, blur, root } = useFieldBinding<string[]>();
  const [open, setOpen] = useState(false);
  const chosen = stored.flatMap((value) => items.find((item) => item.value === value) ?? []);
  const groups: ItemGroup[] = [
    { value: "controls", items: [SELECT_ALL, DESELECT_ALL] },
    { value: "items", items },
  ];
  return (
    <Field {...root}>
      <FieldLabel>{label}</FieldLabel>
      <Combobox
        multiple
        items={groups}
        open={open}
        onOpenChange={setOpen}
        value={chosen}
        onValueChange={(next: ChipsItem[], details) => {
          const { values, closes } = nextSelection(items, stored, next, isRemoval(details));
          change(values);
          if (closes) setOpen(false);
        }}
      >
        <ComboboxChips>
          {isAllChosen(items, stored) ? (
            <ComboboxChip removeProps={{ "aria-label": "Deselect All" }}>All Selected</ComboboxChip>
          ) : (
            chosen.map((item) => <ComboboxChip key={item.value}>{item.label}</ComboboxChip>)
          )}
          <ComboboxChipsInput placeholder={chosen.length ? undefined : "Select items..."} onBlur={blur} />
        </ComboboxChips>
        <ComboboxPopup>
          <ComboboxEmpty>No items found</ComboboxEmpty>
          <ComboboxList>
            {(group: ItemGroup) => (
              <ComboboxGroup key={group.value} items={group.items}>
                <ComboboxCollection>
                  {(item: ChipsItem) => (
                    <ComboboxItem key={item.value} value={item}>
                      {item.label}
                    </ComboboxItem>
                  )}
                </ComboboxCollection>
              </ComboboxGroup>
            )}
          </ComboboxList>
        </ComboboxPopup>
      </Combobox>
    </Field>
  );
}
