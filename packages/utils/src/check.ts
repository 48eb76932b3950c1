import type { GenericValidator, Infer } from "convex/values";

interface Mismatch {
  /** Where the value is wrong, as in `incomes[2].type`; empty for the value as a whole. */
  path: string;
  /** What belongs there. The wrong value itself isn't repeated: it may be a secret. */
  expected: string;
}

export class InvalidValueError extends Error {
  override readonly name = "InvalidValueError";
  readonly path: string;

  constructor({ path, expected }: Mismatch) {
    super(`${path || "The value"} must be ${expected}`);
    this.path = path;
  }
}

/** Returns the value when the validator accepts it, and throws an `InvalidValueError` naming the field otherwise. */
export function check<V extends GenericValidator>(validator: V, value: unknown): Infer<V> {
  const mismatch = findMismatch(validator, value);
  if (mismatch) throw new InvalidValueError(mismatch);
  return value as Infer<V>;
}

export function accepts<V extends GenericValidator>(validator: V, value: unknown): value is Infer<V> {
  return findMismatch(validator, value) === undefined;
}

/**
 * The first place at which the value differs from what the validator describes. The same rules hold as in the
 * backend: an optional field may be absent but not null, and fields that aren't described are refused. Whether an id
 * names a row only the backend can tell.
 */
export function findMismatch(validator: GenericValidator, value: unknown): Mismatch | undefined {
  if (value === undefined && validator.isOptional === "optional") return undefined;
  switch (validator.kind) {
    case "any":
      return value === undefined ? here("present") : undefined;
    case "null":
      return value === null ? undefined : here("null");
    case "float64":
      return typeof value === "number" ? undefined : here("a number");
    case "int64":
    case "commitTs":
      return typeof value === "bigint" ? undefined : here("a whole number (bigint)");
    case "boolean":
      return typeof value === "boolean" ? undefined : here("true or false");
    case "string":
      return typeof value === "string" ? undefined : here("text");
    case "id":
      return typeof value === "string" ? undefined : here(`an id of ${validator.tableName}`);
    case "bytes":
      return value instanceof ArrayBuffer ? undefined : here("bytes");
    case "literal":
      return value === validator.value
        ? undefined
        : here(typeof validator.value === "string" ? `"${validator.value}"` : String(validator.value));
    case "array":
      return findInList(validator.element, value);
    case "record":
      return findInMap(validator.key, validator.value, value);
    case "object":
      return findInRecord(validator.fields, value);
    case "union":
      return findInUnion(validator.members, value);
    default:
      return validator satisfies never;
  }
}

function here(expected: string): Mismatch {
  return { path: "", expected };
}

function below(segment: string, mismatch: Mismatch): Mismatch {
  const joint = mismatch.path === "" || mismatch.path.startsWith("[") ? "" : ".";
  return { path: `${segment}${joint}${mismatch.path}`, expected: mismatch.expected };
}

function isRecord(value: unknown): value is Record<string, unknown> {
  if (typeof value !== "object" || value === null) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  // Objects of another window or context have a plain prototype of their own.
  return prototype === null || Object.getPrototypeOf(prototype) === null;
}

function findInList(element: GenericValidator, value: unknown): Mismatch | undefined {
  if (!Array.isArray(value)) return here("a list");
  for (const [index, item] of value.entries()) {
    const mismatch = findMismatch(element, item);
    if (mismatch) return below(`[${index}]`, mismatch);
  }
  return undefined;
}

function findInMap(key: GenericValidator, entry: GenericValidator, value: unknown): Mismatch | undefined {
  if (!isRecord(value)) return here("a record");
  for (const [name, item] of Object.entries(value)) {
    // An undefined entry is left out when the value is sent.
    const mismatch = item === undefined ? undefined : (findMismatch(key, name) ?? findMismatch(entry, item));
    if (mismatch) return below(name, mismatch);
  }
  return undefined;
}

function findInRecord(fields: Record<string, GenericValidator>, value: unknown): Mismatch | undefined {
  if (!isRecord(value)) return here("a record");
  for (const [name, field] of Object.entries(fields)) {
    const mismatch = findMismatch(field, Object.hasOwn(value, name) ? value[name] : undefined);
    if (mismatch) return below(name, mismatch);
  }
  for (const name of Object.keys(value)) {
    if (!Object.hasOwn(fields, name) && value[name] !== undefined) return below(name, here("absent"));
  }
  return undefined;
}

function findInUnion(members: GenericValidator[], value: unknown): Mismatch | undefined {
  // Long lists of codes are the usual case.
  if (members.some((member) => member.kind === "literal" && member.value === value)) return undefined;

  const alternatives: string[] = [];
  let closest: Mismatch | undefined;
  for (const member of members) {
    const mismatch = findMismatch(member, value);
    if (!mismatch) return undefined;
    if (mismatch.path === "") alternatives.push(mismatch.expected);
    else if (hasFixedFields(member, value)) closest ??= mismatch;
  }
  return closest ?? here(listAlternatives(alternatives));
}

/** Whether a record is meant to be of this shape: it has the shape's fixed fields, such as `kind`. */
function hasFixedFields(member: GenericValidator, value: unknown): boolean {
  if (member.kind !== "object" || !isRecord(value)) return member.kind !== "object";
  const fields = Object.entries<GenericValidator>(member.fields);
  return fields.every(
    ([name, field]) => field.kind !== "literal" || field.isOptional === "optional" || value[name] === field.value,
  );
}

const NAMED_ALTERNATIVES = 8;

function listAlternatives(alternatives: string[]): string {
  if (alternatives.length === 0) return "of a known form";
  const named = [...new Set(alternatives)].slice(0, NAMED_ALTERNATIVES).join(" or ");
  return alternatives.length > NAMED_ALTERNATIVES ? `${named} or another listed value` : named;
}
