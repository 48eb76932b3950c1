import { jsonToConvex, type JSONValue } from "convex/values";
import type { Fields } from "./filter";

/** One version of a row; a change makes a new one. */
export class Document {
  readonly id: string;
  /** Number of the row in the log. */
  readonly row: number;
  /** The row as the functions' JSON, kept since most reads hand it on as it is. */
  readonly text: string;
  private parsed: Fields | undefined;

  constructor(id: string, row: number, text: string) {
    this.id = id;
    this.row = row;
    this.text = text;
  }

  /** Shared by all readers: copy before handing it to a function. */
  get value(): Fields {
    return (this.parsed ??= parseValue(this.text) as Fields);
  }
}

/** Values that JSON lacks stand in objects with a `$` name; texts without one need no second pass. */
export function parseValue(text: string) {
  const json = JSON.parse(text) as JSONValue;
  return text.includes('"$') ? jsonToConvex(json) : json;
}
