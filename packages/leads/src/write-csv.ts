import Papa from "papaparse";
import type { CellValue } from "./import-mapping";

/**
 * As every spreadsheet and the import itself read it. Nothing is put before a cell that begins with "+": that is how
 * phone numbers begin.
 */
export const writeCsv = (columnNames: readonly string[], rows: readonly (readonly CellValue[])[]): string =>
  Papa.unparse({ fields: [...columnNames], data: rows as CellValue[][] }, { newline: "\r\n" });
