import { Button } from "@velto/ui/components/button";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { Input } from "@velto/ui/components/input";
import { Select, SelectItem, SelectPopup, SelectTrigger, SelectValue } from "@velto/ui/components/select";
import { type KeyboardEvent, type SubmitEvent, useState } from "react";
import { DateInput } from "@/components/inputs/date-input";
import {
  FILTER_OPERATOR_LABELS,
  type FilterField,
  type FilterOperator,
  type FilterValue,
  isPresenceOperator,
  type TableFilter,
} from "./filter-model";

/** The value of a typed text; undefined if it doesn't fit the field. */
function readValue(type: FilterField["type"], text: string): FilterValue | undefined {
  const trimmed = text.trim();
  if (!trimmed) return undefined;
  if (type === "number") return Number.isFinite(Number(trimmed)) ? Number(trimmed) : undefined;
  return trimmed;
}

/** Typing inside a menu would move its highlight, so only Escape is passed on. */
function keepFromMenu(event: KeyboardEvent) {
  if (event.key !== "Escape") event.stopPropagation();
}

/** Gives a control a fuller name than its visible label, which would take precedence otherwise. */
const named = (name: string) => ({ "aria-label": name, "aria-labelledby": undefined });

export type FilterValueFormProps = { field: FilterField; onApply: (filter: TableFilter) => void };

/** Operator and value of a new filter. */
export function FilterValueForm({ field, onApply }: FilterValueFormProps) {
  const operators = field.operators.filter((operator) => !isPresenceOperator(operator));
  const [operator, setOperator] = useState<FilterOperator | undefined>(operators[0]);
  const [text, setText] = useState("");
  const value = readValue(field.type, text);
  if (!operator) return null;

  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    // The menu is rendered elsewhere in the page, but React would still pass the event to a surrounding form.
    event.stopPropagation();
    if (value !== undefined) onApply({ operator, values: [value] });
  };
  return (
    // Keeps the fields' keys from the surrounding menu.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <form
      aria-label={`Set ${field.label.toLowerCase()} filter`}
      className="col-span-full flex w-56 flex-col gap-3 px-3 py-2"
      onSubmit={submit}
      onKeyDown={keepFromMenu}
    >
      <Field>
        <FieldLabel>Condition</FieldLabel>
        <Select
          items={operators.map((key) => ({ value: key, label: FILTER_OPERATOR_LABELS[key] }))}
          value={operator}
          onValueChange={(next) => next && setOperator(next)}
        >
          <SelectTrigger {...named(`${field.label} condition`)}>
            <SelectValue />
          </SelectTrigger>
          <SelectPopup>
            {operators.map((key) => (
              <SelectItem key={key} value={key}>
                {FILTER_OPERATOR_LABELS[key]}
              </SelectItem>
            ))}
          </SelectPopup>
        </Select>
      </Field>
      <Field>
        <FieldLabel>{field.label}</FieldLabel>
        {field.type === "date" ? (
          <DateInput {...named(`${field.label} value`)} value={text} onValueChange={setText} />
        ) : (
          <Input
            {...named(`${field.label} value`)}
            type={field.type === "number" ? "number" : "text"}
            step={field.type === "number" ? "any" : undefined}
            value={text}
            onChange={(event) => setText(event.target.value)}
          />
        )}
      </Field>
      <Button type="submit" size="sm" disabled={value === undefined}>
        Add filter
      </Button>
    </form>
  );
}
