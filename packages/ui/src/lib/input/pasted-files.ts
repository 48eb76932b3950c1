/**
 * The files of a paste. Spreadsheets and word processors put a picture of what was copied beside its text, which is what
 * is meant. A picture out of a browser comes with its HTML alone, a copied file with its bare name.
 */
export function pastedFiles(data: Pick<DataTransfer, "files" | "types"> | null): File[] {
  if (!data || ["text/html", "text/plain"].every((type) => data.types.includes(type))) return [];
  return [...data.files];
}
