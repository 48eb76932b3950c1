import { boolean, enumeration, type FieldMetadata, number, optional, type PredicateField, text } from "./fields";

/** What a column validator of the backend tells of itself. */
export interface ColumnValidator {
  kind: string;
  isOptional: string;
  value?: unknown;
  members?: readonly ColumnValidator[];
}

/** A field with the kind and the options of a table's column, so that both have one source. */
export function fromConvex(validator: ColumnValidator, metadata: FieldMetadata): PredicateField {
  const field = requiredField(validator, metadata);
  return validator.isOptional === "optional" ? optional(field) : field;
}

function requiredField(validator: ColumnValidator, metadata: FieldMetadata): PredicateField {
  switch (validator.kind) {
    case "float64":
      return number(metadata);
    case "boolean":
      return boolean(metadata);
    case "string":
      return text(metadata);
    case "literal":
      return enumeration(literalTexts([validator]), metadata);
    case "union":
      return enumeration(literalTexts(validator.members ?? []), metadata);
    case "any":
    case "array":
    case "bytes":
    case "commitTs":
    case "id":
    case "int64":
    case "null":
    case "object":
    case "record":
      throw new Error(`Unsupported Convex predicate field: ${validator.kind}`);
    default:
      throw new Error("Unsupported Convex validator.");
  }
}

function literalTexts(members: readonly ColumnValidator[]): string[] {
  if (members.length === 0) throw new Error("Predicate enums require at least one option.");
  return members.map(({ kind, value }) => {
    if (kind !== "literal" || typeof value !== "string")
      throw new Error("Predicate enums require a nonempty union of string literals.");
    return value;
  });
}
