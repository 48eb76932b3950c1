export type Scalar = number | string | boolean;
type FieldKind = "number" | "text" | "boolean" | "enum" | "date" | "timestamp";

export type Operator =
  | "eq"
  | "neq"
  | "in"
  | "notIn"
  | "gt"
  | "gte"
  | "lt"
  | "lte"
  | "between"
  | "before"
  | "after"
  | "contains"
  | "startsWith"
  | "endsWith"
  | "isMissing"
  | "isPresent";

export interface FieldMetadata {
  label: string;
  /** Where the fact comes from. */
  description?: string;
  /** "dollars", "score". */
  unit?: string;
}

/** One named fact that conditions may test. */
export interface PredicateField extends FieldMetadata {
  kind: FieldKind;
  /** Whether the fact may be confirmed missing. */
  optional: boolean;
  /** Enumerations: the allowed values in their order. */
  options?: readonly string[];
  /** Returns an accepted value, throws for any other. */
  parse: (value: unknown) => Scalar;
}

export const number = (metadata: FieldMetadata): PredicateField => ({
  ...metadata,
  kind: "number",
  optional: false,
  parse: (value) => {
    if (typeof value !== "number" || !Number.isFinite(value)) throw new Error("Expected a finite number.");
    return value;
  },
});

export const text = (metadata: FieldMetadata): PredicateField => ({
  ...metadata,
  kind: "text",
  optional: false,
  parse: (value) => {
    if (typeof value !== "string") throw new Error("Expected text.");
    return value;
  },
});

export const boolean = (metadata: FieldMetadata): PredicateField => ({
  ...metadata,
  kind: "boolean",
  optional: false,
  parse: (value) => {
    if (typeof value !== "boolean") throw new Error("Expected a boolean.");
    return value;
  },
});

export function enumeration(options: readonly string[], metadata: FieldMetadata): PredicateField {
  const allowed = [...options];
  return {
    ...metadata,
    kind: "enum",
    optional: false,
    options: allowed,
    parse: (value) => {
      if (typeof value !== "string" || !allowed.includes(value))
        throw new Error("Expected one of the field's declared options.");
      return value;
    },
  };
}

/** For facts whose column, or whose whole record, may be absent. */
export const optional = (field: PredicateField): PredicateField => ({ ...field, optional: true });

/** The operators that a field offers, in the order in which they are listed. */
export function operators({ kind, optional: mayBeMissing }: PredicateField): Operator[] {
  const list: Operator[] = ["eq"];
  if (kind !== "boolean") list.push("neq", "in", "notIn");
  if (kind === "number") list.push("gt", "gte", "lt", "lte");
  if (kind === "number" || kind === "date" || kind === "timestamp") list.push("between");
  if (kind === "date" || kind === "timestamp") list.push("before", "after");
  if (kind === "text") list.push("contains", "startsWith", "endsWith");
  if (mayBeMissing) list.push("isMissing", "isPresent");
  return list;
}
