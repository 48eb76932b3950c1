import { LONGEST } from "@velto/definitions/limits";
import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import type { Context } from "hono";
import { z } from "zod";
import { outsideTransactions } from "../database";

const schema = z.object({
  table: z.enum(["user", "organization"]),
  id: z.string(),
  name: z.string().max(LONGEST.name),
});

/** The backend calls this when a member has changed a name there. */
export function keepName(database: DatabaseSyncInstance) {
  return async (context: Context) => {
    const change = schema.safeParse(await context.req.json().catch(() => null));
    if (!change.success) return context.json({ error: "Invalid name change." }, 400);
    const { table, id, name } = change.data;
    const rename = database.prepare(`UPDATE "${table}" SET name = ? WHERE id = ?`);
    await outsideTransactions(database);
    rename.run(name, id);
    return context.json({});
  };
}
