import type { ColumnFiltersState } from "@tanstack/react-table";
import { Button } from "@velto/ui/components/button";
import { FilterTwo16 } from "@velto/ui/components/icons/16px/filter-two";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { Kbd } from "@velto/ui/components/kbd";
import {
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuSeparator,
  MenuSubmenuRoot,
  MenuSubmenuTrigger,
  MenuTrigger,
} from "@velto/ui/components/menu";
import { Tip, TipPopup, TipTrigger } from "@velto/ui/components/tip";
import { useLongMenu } from "@velto/ui/hooks/use-long-menu";
import { codeOf } from "@velto/ui/lib/menus/best-first";
import { type FocusEvent, useRef, useState } from "react";
import {
  FILTER_OPERATOR_LABELS,
  type FilterField,
  fittingOperator,
  isPresenceOperator,
  type TableFilter,
} from "./filter-model";
import { FilterValueForm } from "./filter-value-form";
import { useKey } from "@/lib/keys/use-key";
import { useTableContext } from "./table-contexts";
import { useTableFilterControls } from "./use-table-filter-controls";

type Variant = "toolbar" | "inline";

/** Adds a filter to the surrounding table. */
export function FilterButton({ variant }: { variant?: Variant }) {
  const table = useTableContext();
  return (
    <table.Subscribe selector={({ columnFilters }) => columnFilters}>
      {(filters) => <AddFilterButton filters={filters} variant={variant} />}
    </table.Subscribe>
  );
}

/**
 * When a key opens the submenu, its first item gets the focus. From there the arrow keys don't lead to the form above,
 * so move the focus there.
 */
function enterForm({ currentTarget, relatedTarget }: FocusEvent<HTMLElement>) {
  const isFromFieldList = relatedTarget instanceof Element && relatedTarget.matches("[aria-haspopup=menu]");
  if (isFromFieldList) currentTarget.querySelector<HTMLElement>("form input[data-slot=input]")?.focus();
}

const LOOKS = {
  inline: { variant: "ghost", size: "icon-xs", children: <Plus /> },
  toolbar: { variant: "outline", size: "icon-sm", children: <FilterTwo16 /> },
} as const;

/** The toolbar's button, which stays when the last filter is removed. */
export function addFilterButton(near: Element): Element | null {
  const button = near.querySelector("[data-shortcut-key=F][data-shortcut=main]");
  return button ?? (near.parentElement && addFilterButton(near.parentElement));
}

export type AddFilterButtonProps = { filters: ColumnFiltersState; variant?: Variant };

export function AddFilterButton({ filters, variant = "toolbar" }: AddFilterButtonProps) {
  const { availableFields, onFiltersChange } = useTableFilterControls(filters);
  const [open, setOpen] = useState(false);
  // Keeps the field that has just got a filter until the menu has faded out, so that the focus isn't lost with it.
  const [lastFields, setLastFields] = useState(availableFields);
  const trigger = useRef<HTMLButtonElement>(null);
  const isDisabled = availableFields.length === 0;
  const toggle = (next: boolean) => {
    if (open) setLastFields(availableFields);
    setOpen(next);
  };
  useKey("F", () => toggle(!isDisabled), { control: trigger });

  const add = (field: FilterField, filter: TableFilter) => {
    toggle(false);
    onFiltersChange((current) => [...current, { id: field.id, columnId: field.id, ...filter }]);
  };
  return (
    <MenuRoot open={open && !isDisabled} onOpenChange={toggle}>
      <Tip>
        <TipTrigger
          render={
            <MenuTrigger
              ref={trigger}
              aria-label="Add filter"
              disabled={isDisabled}
              data-shortcut-key="F"
              data-shortcut={variant === "toolbar" ? "main" : undefined}
              render={<Button {...LOOKS[variant]} />}
            />
          }
        />
        <TipPopup side="bottom">
          Add Filter <Kbd>F</Kbd>
        </TipPopup>
      </Tip>
      <MenuPortal>
        <MenuPositioner align="end" disableAnchorTracking={false}>
          <MenuPopup className="min-w-48">
            {(open ? availableFields : lastFields).map((field) => (
              <MenuSubmenuRoot key={field.id}>
                <MenuSubmenuTrigger>
                  {field.icon}
                  <MenuLabel>{field.label}</MenuLabel>
                </MenuSubmenuTrigger>
                <MenuPortal>
                  <MenuPositioner align="start" side="right" sideOffset={4}>
                    <MenuPopup
                      aria-label={`${field.label} filter values`}
                      // While the form has the focus, Enter submits it, so the highlighted entry isn't shown as such.
                      className="max-h-80 min-w-48 has-[form:focus-within]:**:data-highlighted:bg-transparent"
                      onFocus={enterForm}
                    >
                      <FilterChoices field={field} onAdd={(filter) => add(field, filter)} />
                    </MenuPopup>
                  </MenuPositioner>
                </MenuPortal>
              </MenuSubmenuRoot>
            ))}
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuRoot>
  );
}

type FilterChoicesProps = { field: FilterField; onAdd: (filter: TableFilter) => void };

function FilterChoices({ field, onAdd }: FilterChoicesProps) {
  const presence = field.operators.filter(isPresenceOperator);
  return (
    <>
      {field.type === "enum" ? (
        <OptionItems field={field} onAdd={onAdd} />
      ) : (
        <FilterValueForm field={field} onApply={onAdd} />
      )}
      {presence.length > 0 && <MenuSeparator />}
      {presence.map((operator) => (
        <MenuItem key={operator} onClick={() => onAdd({ operator, values: [] })}>
          <MenuLabel>{FILTER_OPERATOR_LABELS[operator]}</MenuLabel>
        </MenuItem>
      ))}
    </>
  );
}

function OptionItems({ field, onAdd }: FilterChoicesProps) {
  const { options = [], operators } = field;
  const operator = operators.find((candidate) => !isPresenceOperator(candidate));
  const drawn = useLongMenu(options);
  if (options.length === 0) {
    return (
      <MenuItem disabled>
        <MenuLabel>No values available</MenuLabel>
      </MenuItem>
    );
  }
  return drawn.map(({ value, label, icon, ...option }) => (
    <MenuItem
      key={`${typeof value} ${value}`}
      data-code={codeOf(option)}
      disabled={!operator}
      onClick={() => operator && onAdd({ operator: fittingOperator(field, operator, 1), values: [value] })}
    >
      {icon}
      <MenuLabel>{label}</MenuLabel>
    </MenuItem>
  ));
}
