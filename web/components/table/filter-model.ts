import type { ReactNode } from "react";

/** The label of each operator. There are no other operators. */
export const FILTER_OPERATOR_LABELS = {
  after: "after",
  before: "before",
  contains: "contains",
  empty: "is empty",
  equals: "is",
  is_any_of: "is any of",
  is_not_any_of: "is not any of",
  not_empty: "is not empty",
  not_equals: "is not",
} as const;

export type FilterOperator = keyof typeof FILTER_OPERATOR_LABELS;
export type FilterValue = string | number | boolean;

/** A column's filter as the table stores it. Without values it is still being set up. */
export type TableFilter = { operator: FilterOperator; values: readonly FilterValue[] };

/** A filter with its column. A column may have several filters, such as the two ends of a period. */
export type ColumnTableFilter = TableFilter & { id: string; columnId: string };

export type FilterOption = { value: FilterValue; label: string; icon?: ReactNode };

/** How a column can be filtered. */
export type FilterConfig = {
  type: "enum" | "text" | "number" | "date";
  /** The field's name in the controls; by default the column's header. */
  label?: string;
  icon?: ReactNode;
  /** Fixed options; by default the values found in the rows. */
  options?: readonly FilterOption[];
  /** In the order in which they are offered. */
  operators?: readonly FilterOperator[];
};

export type FilterField = FilterConfig & {
  id: string;
  label: string;
  operators: readonly FilterOperator[];
};

const isFilterValue = (value: unknown): value is FilterValue =>
  typeof value === "string" || typeof value === "number" || typeof value === "boolean";

/** Reads a filter from an address, a saved view or the table; undefined if it is malformed. */
export function readTableFilter(value: unknown): TableFilter | undefined {
  if (typeof value !== "object" || value === null || !("operator" in value) || !("values" in value)) return undefined;
  const { operator, values } = value;
  if (typeof operator !== "string" || !Object.hasOwn(FILTER_OPERATOR_LABELS, operator)) return undefined;
  if (!Array.isArray(values) || !values.every(isFilterValue)) return undefined;
  return { operator: operator as FilterOperator, values };
}

/** Whether a cell's value matches. An incomplete filter matches everything. */
export function matchesTableFilter(value: unknown, filter: TableFilter | undefined): boolean {
  if (!filter) return true;
  const { operator, values } = filter;
  const isEmpty = value === undefined || value === null || value === "";
  if (operator === "empty") return isEmpty;
  if (operator === "not_empty") return !isEmpty;
  const [first] = values;
  if (first === undefined) return true;
  switch (operator) {
    case "contains":
      return asText(value).toLowerCase().includes(String(first).toLowerCase());
    case "before":
    case "after":
      return isOnSide(operator, asTime(value), typeof first === "number" ? first : Date.parse(String(first)));
    case "equals":
    case "is_any_of":
      return values.includes(value as FilterValue);
    case "not_equals":
    case "is_not_any_of":
      return !values.includes(value as FilterValue);
    default:
      return operator satisfies never;
  }
}

// oxlint-disable-next-line typescript/no-base-to-string
const asText = (value: unknown): string => String(value ?? "");

function asTime(value: unknown): unknown {
  if (value instanceof Date) return value.getTime();
  return typeof value === "string" ? Date.parse(value) : value;
}

/** The boundary itself is neither before nor after. */
function isOnSide(side: "before" | "after", actual: unknown, expected: number): boolean {
  if (typeof actual !== "number") return false;
  return side === "after" ? actual > expected : actual < expected;
}

const OPERATORS: Record<"enum" | "text" | "other", readonly FilterOperator[]> = {
  enum: ["equals", "not_equals", "is_any_of", "is_not_any_of", "empty", "not_empty"],
  text: ["equals", "not_equals", "contains", "empty", "not_empty"],
  other: ["after", "before", "empty", "not_empty"],
};

export function getFilterOperators({ type, operators }: FilterConfig): readonly FilterOperator[] {
  return operators ?? OPERATORS[type === "enum" || type === "text" ? type : "other"];
}

/** "is" and "is any of" are the same test; the number of values decides which one is shown. */
export function selectionOperator(operator: FilterOperator, count: number): FilterOperator {
  switch (operator) {
    case "equals":
    case "is_any_of":
      return count > 1 ? "is_any_of" : "equals";
    case "not_equals":
    case "is_not_any_of":
      return count > 1 ? "is_not_any_of" : "not_equals";
    default:
      return operator;
  }
}

/** The operator that a field shows for this number of values; always one that the field offers. */
export function fittingOperator(
  field: Pick<FilterField, "type" | "operators">,
  operator: FilterOperator,
  count: number,
): FilterOperator {
  const adjusted = field.type === "enum" ? selectionOperator(operator, count) : operator;
  return field.operators.includes(adjusted) ? adjusted : operator;
}

/** Operators that test for a missing value and need no values. */
export const isPresenceOperator = (operator: FilterOperator): boolean =>
  operator === "empty" || operator === "not_empty";

/** Text of a date field: the calendar day in UTC. */
export function dateInputValue(value: unknown): string {
  if (typeof value !== "number" && typeof value !== "string") return "";
  const date = new Date(value);
  return Number.isNaN(date.getTime()) ? "" : date.toISOString().slice(0, 10);
}

/** The stored value for text typed into a text or number field; undefined unless it is a finite number. */
export function typedFilterValues(type: FilterConfig["type"], text: string): FilterValue[] | undefined {
  if (text === "") return [];
  if (type !== "number") return [text];
  const number = Number(text);
  return Number.isFinite(number) ? [number] : undefined;
}
