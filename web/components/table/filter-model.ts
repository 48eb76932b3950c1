import type { ReactNode } from "react";

/** What every control shows for an operator; its keys are the only operators there are. */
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

/** What the table keeps for a filtered column. Without values it is still being set up. */
export type TableFilter = { operator: FilterOperator; values: readonly FilterValue[] };

/** A filter together with the column it narrows. One column may have several, such as the two ends of a time. */
export type ColumnTableFilter = TableFilter & { id: string; columnId: string };

export type FilterOption = { value: FilterValue; label: string; icon?: ReactNode };

/** How a column can be filtered. */
export type FilterConfig = {
  type: "enum" | "text" | "number" | "date";
  /** Name of the field in the controls; else the column's header. */
  label?: string;
  icon?: ReactNode;
  /** Choices of an enumeration; else the values found in the rows. */
  options?: readonly FilterOption[];
  /** In the order offered. */
  operators?: readonly FilterOperator[];
};

export type FilterField = FilterConfig & {
  id: string;
  label: string;
  operators: readonly FilterOperator[];
};

const isFilterValue = (value: unknown): value is FilterValue =>
  typeof value === "string" || typeof value === "number" || typeof value === "boolean";

/** Takes a filter from an address, a saved view or the table; anything malformed gives nothing. */
export function readTableFilter(value: unknown): TableFilter | undefined {
  if (typeof value !== "object" || value === null || !("operator" in value) || !("values" in value)) return undefined;
  const { operator, values } = value;
  if (typeof operator !== "string" || !Object.hasOwn(FILTER_OPERATOR_LABELS, operator)) return undefined;
  if (!Array.isArray(values) || !values.every(isFilterValue)) return undefined;
  return { operator: operator as FilterOperator, values };
}

/** Whether a cell's value passes. A filter whose values are still missing lets everything through. */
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

/** The boundary itself is on neither side. */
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

/** "is" and "is any of" are one test; which of them reads right depends on the number of values. */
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

/** The operator as a field shows it for so many values; never one that the field does not offer. */
export function fittingOperator(
  field: Pick<FilterField, "type" | "operators">,
  operator: FilterOperator,
  count: number,
): FilterOperator {
  const adjusted = field.type === "enum" ? selectionOperator(operator, count) : operator;
  return field.operators.includes(adjusted) ? adjusted : operator;
}

/** Tests for a missing value, which take none. */
export const isPresenceOperator = (operator: FilterOperator): boolean =>
  operator === "empty" || operator === "not_empty";

/** Text of a date field: the calendar day in UTC. */
export function dateInputValue(value: unknown): string {
  if (typeof value !== "number" && typeof value !== "string") return "";
  const date = new Date(value);
  return Number.isNaN(date.getTime()) ? "" : date.toISOString().slice(0, 10);
}

/** What a text or number field stores for a typed text; nothing while it is no finite number. */
export function typedFilterValues(type: FilterConfig["type"], text: string): FilterValue[] | undefined {
  if (text === "") return [];
  if (type !== "number") return [text];
  const number = Number(text);
  return Number.isFinite(number) ? [number] : undefined;
}
