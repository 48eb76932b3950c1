import type { JSONValue, ValidatorJSON } from "convex/values";

type Row = Record<string, JSONValue>;

/**
 * Rows that together hold each field and each choice of a table: whatever a later schema drops, renames or narrows, one
 * of them no longer fits. Lists hold all that they may, which keeps the rows few.
 */
export function sampleRows(validator: ValidatorJSON, idOf: (table: string) => string): Row[] {
  return samples(validator, idOf) as Row[];
}

function samples(validator: ValidatorJSON, idOf: (table: string) => string): JSONValue[] {
  switch (validator.type) {
    case "null":
      return [null];
    case "number":
      return [1];
    case "bigint":
      return [{ $integer: "AQAAAAAAAAA=" }];
    case "boolean":
      return [true];
    case "string":
    case "any":
      return ["text"];
    case "bytes":
      return [{ $bytes: "AQ==" }];
    case "literal":
      return [validator.value];
    case "id":
      return [idOf(validator.tableName)];
    case "union":
      return validator.value.flatMap((member) => samples(member, idOf));
    case "array":
      return [samples(validator.value, idOf)];
    case "record": {
      const entries = samples(validator.values.fieldType, idOf);
      const names = samples(validator.keys as ValidatorJSON, idOf) as string[];
      return entries.map((entry, index) => ({ [names[index % names.length]!]: entry }));
    }
    case "object":
      return objects(validator, idOf);
    default:
      throw new Error(`Unknown validator "${JSON.stringify(validator)}".`);
  }
}

function objects({ value }: Extract<ValidatorJSON, { type: "object" }>, idOf: (table: string) => string): Row[] {
  const fields = Object.entries(value).map(([name, { fieldType, optional }]) => ({
    name,
    optional,
    choices: samples(fieldType, idOf),
  }));
  const count = Math.max(1, ...fields.map(({ choices }) => choices.length));
  // Each choice of an optional field stands in one row; the last row has none of them.
  const isShown = ({ optional, choices }: (typeof fields)[number], row: number) => !optional || row < choices.length;
  return Array.from({ length: fields.some((field) => field.optional) ? count + 1 : count }, (_, row) =>
    Object.fromEntries(
      fields.filter((field) => isShown(field, row)).map(({ name, choices }) => [name, choices[row % choices.length]!]),
    ),
  );
}
