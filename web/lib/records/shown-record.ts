import { cachedResults } from "../data/query-client";
import { changeAt, type RecordPatcher } from "./record-patcher";

/** A record as this window shows it, including edits that haven't been stored yet. */
export function shownRecord<Row extends { _id: string }>({ places }: RecordPatcher<Row>, id: string): Row | undefined {
  let found: Row | undefined;
  const look = (value: unknown) => {
    if ((value as Row)._id === id) found ??= value as Row;
    return value;
  };
  for (const { query, paths } of places)
    for (const result of cachedResults(query)) for (const path of found ? [] : paths) changeAt(result, path, look);
  return found;
}
