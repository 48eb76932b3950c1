import { splitTitle, title } from "@velto/utils/title";
import { shownDollars } from "./dollars";

/** How the log tells an edit of an asset or a debt. */
export function accountChanges<Row extends object>(row: Row, edit: Partial<Row>) {
  const shown = (field: string, value: unknown) => {
    if (typeof value === "number") return shownDollars(value);
    return field === "type" ? title(splitTitle(String(value))) : value;
  };
  return Object.entries(edit).map(([field, after]) => ({
    path: [field],
    before: shown(field, row[field as keyof Row]),
    after: shown(field, after),
  }));
}
