import { useDebouncer } from "@tanstack/react-pacer/debouncer";
import { Input } from "@velto/ui/components/input";
import { type ChangeEvent, useEffect, useRef, useState } from "react";
import { type ColumnTableFilter, type FilterField, type FilterValue, typedFilterValues } from "./filter-model";
import type { FiltersChange } from "./use-table-filter-controls";

const WAIT = 300;

const firstText = ([first]: readonly FilterValue[]) => (first === undefined ? "" : String(first));

export type FilterInputProps = { filter: ColumnTableFilter; field: FilterField; onChange: FiltersChange };

/**
 * The typed value of a filter. It is applied when the typing pauses or ends: the member may save the view right after.
 */
export function FilterInput({ filter, field, onChange }: FilterInputProps) {
  const stored = firstText(filter.values);
  const [text, setText] = useState(stored);
  const submitted = useRef<string | undefined>(undefined);
  const debouncer = useDebouncer(
    (values: FilterValue[]) => {
      submitted.current = firstText(values);
      // The member may have removed all filters meanwhile.
      onChange((filters) => filters.map((entry) => (entry.id === filter.id ? { ...entry, values } : entry)));
    },
    { wait: WAIT },
  );

  const { cancel, flush } = debouncer;
  useEffect(() => {
    // This input's own change, coming back from the table, must not replace what is being typed.
    const isOwn = submitted.current === stored;
    submitted.current = undefined;
    if (isOwn) return;
    cancel();
    setText(stored);
  }, [stored, cancel]);

  const handleChange = ({ target }: ChangeEvent<HTMLInputElement>) => {
    setText(target.value);
    // A number input reports an empty value while it holds a half-typed number.
    const values = target.validity.badInput ? undefined : typedFilterValues(field.type, target.value);
    if (values) debouncer.maybeExecute(values);
    else cancel();
  };
  return (
    <Input
      size="sm"
      className="w-36"
      type={field.type === "number" ? "number" : "text"}
      step={field.type === "number" ? "any" : undefined}
      aria-label={`${field.label} value`}
      value={text}
      onChange={handleChange}
      onBlur={flush}
      onKeyDown={({ key }) => {
        if (key === "Enter") flush();
      }}
    />
  );
}
