import { AppScrollable } from "@velto/ui/components/app-scrollable";
import { Button } from "@velto/ui/components/button";
import {
  Combobox,
  ComboboxChip,
  ComboboxChips,
  ComboboxChipsInput,
  ComboboxCollection,
  ComboboxEmpty,
  ComboboxGroup,
  ComboboxGroupLabel,
  ComboboxInput,
  ComboboxItem,
  ComboboxList,
  ComboboxPopup,
  ComboboxTrigger,
  ComboboxValue,
} from "@velto/ui/components/combobox";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { MagnifyingGlass } from "@velto/ui/components/icons/16px/magnifying-glass";
import { Listbox, ListboxOption } from "@velto/ui/components/listbox";
import { Popover } from "@velto/ui/components/popover";
import {
  Select,
  SelectButton,
  SelectItem,
  SelectPopup,
  SelectSeparator,
  SelectTrigger,
  SelectValue,
} from "@velto/ui/components/select";
import { type StateCode, stateItems, stateNames, states } from "@velto/definitions/us-states";
import { useState } from "react";
import type { GallerySection } from "../section";

const PURPOSES = [
  { value: "purchase", label: "Purchase" },
  { value: "rate", label: "Rate & Term" },
  { value: "cash", label: "Cash Out" },
];
const PEOPLE = [
  { value: "Borrowers", items: ["Dana Whitfield", "Cole Whitfield"] },
  { value: "Team", items: ["Marisol Ortega", "Jonas Takahashi"] },
];

function Chips() {
  const [chosen, setChosen] = useState<StateCode[]>(["oh", "mi", "in"]);
  return (
    <Combobox
      multiple
      items={states}
      value={chosen}
      onValueChange={setChosen}
      itemToStringLabel={(state) => stateNames[state]}
    >
      <ComboboxChips>
        <ComboboxValue>
          {(value: StateCode[]) => (
            <>
              {value.map((state) => (
                <ComboboxChip key={state}>{stateNames[state]}</ComboboxChip>
              ))}
              <ComboboxChipsInput aria-label="States" placeholder={value.length ? undefined : "Select states…"} />
            </>
          )}
        </ComboboxValue>
      </ComboboxChips>
      <ComboboxPopup>
        <ComboboxEmpty>No results found.</ComboboxEmpty>
        <ComboboxList>
          {(state: StateCode) => (
            <ComboboxItem key={state} value={state}>
              {stateNames[state]}
            </ComboboxItem>
          )}
        </ComboboxList>
      </ComboboxPopup>
    </Combobox>
  );
}

function Pickers() {
  return (
    <div className="grid max-w-4xl grid-cols-2 gap-x-12 gap-y-6">
      <div className="flex flex-col gap-5">
        <Field>
          <FieldLabel>Purpose</FieldLabel>
          <Select items={PURPOSES} defaultValue="rate">
            <SelectTrigger>
              <SelectValue />
            </SelectTrigger>
            <SelectPopup>
              {PURPOSES.map(({ value, label }) => (
                <SelectItem key={value} value={value}>
                  {label}
                </SelectItem>
              ))}
              <SelectSeparator />
              <SelectItem value="other" disabled>
                Other
              </SelectItem>
            </SelectPopup>
          </Select>
        </Field>
        <Listbox aria-label="Marital Status">
          <ListboxOption value="married">Married</ListboxOption>
          <ListboxOption value="unmarried">Unmarried</ListboxOption>
        </Listbox>
        <div className="grid grid-cols-2 items-center gap-2">
          {(["xs", "sm", "default", "lg"] as const).map((size) => (
            <Select key={size} items={stateItems}>
              <SelectTrigger size={size} aria-label={`State, ${size}`} aria-invalid={size === "lg" || undefined}>
                <SelectValue placeholder="State" />
              </SelectTrigger>
              <SelectPopup alignItemWithTrigger={false}>
                {stateItems.map(({ value, label }) => (
                  <SelectItem key={value} value={value}>
                    {label}
                  </SelectItem>
                ))}
              </SelectPopup>
            </Select>
          ))}
        </div>
        <Select disabled>
          <SelectTrigger aria-label="Disabled">
            <SelectValue placeholder="Disabled" />
          </SelectTrigger>
        </Select>
        <Popover.Root>
          <Popover.Trigger render={<Button variant="outline" className="w-fit" />}>Edit Link</Popover.Trigger>
          <Popover.Portal>
            <Popover.Positioner>
              <Popover.Popup className="w-60">
                <Popover.Title>Link</Popover.Title>
                <Popover.Description>Opens in the browser.</Popover.Description>
              </Popover.Popup>
            </Popover.Positioner>
          </Popover.Portal>
        </Popover.Root>
        <div className="flex h-40 flex-col rounded-xl border">
          <AppScrollable className="gap-2 p-4">
            {stateItems.map(({ value, label }) => (
              <div key={value}>{label}</div>
            ))}
          </AppScrollable>
        </div>
      </div>
      <div className="flex flex-col gap-5">
        <Field>
          <FieldLabel>Property State</FieldLabel>
          <Combobox items={stateItems}>
            <ComboboxInput placeholder="Search states…" showClear startAddon={<MagnifyingGlass />} />
            <ComboboxPopup>
              <ComboboxEmpty>No results found.</ComboboxEmpty>
              <ComboboxList>
                {(state: (typeof stateItems)[number]) => (
                  <ComboboxItem key={state.value} value={state}>
                    {state.label}
                  </ComboboxItem>
                )}
              </ComboboxList>
            </ComboboxPopup>
          </Combobox>
        </Field>
        <Chips />
        <Combobox items={PEOPLE}>
          <ComboboxTrigger aria-label="Person" render={<SelectButton />}>
            <ComboboxValue placeholder="Select…" />
          </ComboboxTrigger>
          <ComboboxPopup aria-label="People">
            <ComboboxInput showTrigger={false} placeholder="Search people…" aria-label="Search people" />
            <ComboboxEmpty>No results found.</ComboboxEmpty>
            <ComboboxList>
              {(group: (typeof PEOPLE)[number]) => (
                <ComboboxGroup key={group.value} items={group.items}>
                  <ComboboxGroupLabel>{group.value}</ComboboxGroupLabel>
                  <ComboboxCollection>
                    {(person: string) => (
                      <ComboboxItem key={person} value={person}>
                        {person}
                      </ComboboxItem>
                    )}
                  </ComboboxCollection>
                </ComboboxGroup>
              )}
            </ComboboxList>
          </ComboboxPopup>
        </Combobox>
        <Combobox items={stateItems} disabled>
          <ComboboxInput placeholder="Disabled" aria-label="Disabled" />
        </Combobox>
      </div>
    </div>
  );
}

export const section: GallerySection = { title: "Pickers", group: "Controls", Component: Pickers };
