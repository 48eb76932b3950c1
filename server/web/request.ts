import type { Context } from "hono";

/** The text fields of a posted form. Files and repeated fields have no place in these forms. */
export async function readForm(context: Context): Promise<Record<string, string>> {
  const body = await context.req.parseBody().catch(() => ({}));
  const texts = Object.entries(body).filter((entry): entry is [string, string] => typeof entry[1] === "string");
  return Object.fromEntries(texts);
}
