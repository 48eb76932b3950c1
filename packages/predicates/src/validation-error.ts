/** Says where in a document the fault lies. */
export class PredicateValidationError extends Error {
  override name = "PredicateValidationError";
  readonly path: string;

  constructor(path: string, text: string, options?: ErrorOptions) {
    super(`${path}: ${text}`, options);
    this.path = path;
  }
}

export type PlainRecord = Record<string, unknown>;

/** Key and value data only: no list, no instance of another type. */
export function plainRecord(value: unknown, path: string): PlainRecord {
  if (typeof value !== "object" || value === null || Array.isArray(value))
    throw new PredicateValidationError(path, "Expected an object.");
  const prototype: unknown = Object.getPrototypeOf(value);
  if (prototype !== Object.prototype && prototype !== null)
    throw new PredicateValidationError(path, "Expected a plain object.");
  return value as PlainRecord;
}

export function allowMembers(record: PlainRecord, path: string, members: readonly string[]): void {
  const unexpected = Object.keys(record).find((member) => !members.includes(member));
  if (unexpected !== undefined) throw new PredicateValidationError(`${path}.${unexpected}`, "Unexpected property.");
}
