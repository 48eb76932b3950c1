/**
 * A file's name in the kit, which also says which of the document's files it is. A closed file stays in the kit for
 * another moment, so each opening has a name of its own.
 */
export const nameInKit = (id: string, opening: number, renditionKey = "") => `${id}#${opening}#${renditionKey}`;
export const isFileOf = (name: string, id: string) => name.startsWith(`${id}#`);
export const entryOf = (name: string) => name.split("#")[0]!;
export const renditionOf = (name: string) => name.split("#")[2] || undefined;

/** What each of them was opened with, by its name in the kit. */
export const openedWith = new Map<string, { url: string; password?: string }>();
