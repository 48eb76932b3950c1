import { splitTitle, title } from "@velto/utils/title";
import { shownDollars } from "./dollars";

/** Stored as one word, as in "SecondHome". */
const CODES = new Set(["type", "propertyType", "usageType"]);

/** How the log tells what an edit made of a record. `amounts` are the fields in dollars. */
export function fieldChanges<Row extends object>(
  before: Row,
  after: Partial<Row>,
  edit: { [Field in keyof Row]?: unknown },
  amounts: readonly (keyof Row)[],
) {
  const shown = (field: keyof Row, value: unknown) => {
    if (typeof value === "number" && amounts.includes(field)) return shownDollars(value);
    return typeof value === "string" && CODES.has(field as string) ? title(splitTitle(value)) : value;
  };
  const fields = Object.keys(edit).filter((field) => edit[field as keyof Row] !== undefined) as (keyof Row & string)[];
  return fields.map((field) => ({
    path: [field],
    before: shown(field, before[field]),
    after: shown(field, after[field]),
  }));
}
