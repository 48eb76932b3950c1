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

/**
 * The backend's way to say that somebody changed a name on its side. It isn't mirrored back: names change with every
 * keystroke, and an echo would undo the letters typed since.
 */
export function keepName(database: DatabaseSyncInstance) {
  return async (context: Context) => {
    const change = schema.safeParse(await context.req.json().catch(() => null));
    if (!change.success) return context.json({ error: "Invalid name change." }, 400);
    const { table, id, name } = change.data;
    const rename = database.prepare(`UPDATE "${table}" SET name = ? WHERE id = ?`);
    const forget = database.prepare("DELETE FROM mirror_outbox WHERE position > ?");
    const last = database.prepare("SELECT coalesce(max(position), 0) AS position FROM mirror_outbox");
    await outsideTransactions(database);
    const { position } = last.get() as { position: number };
    rename.run(name, id);
    forget.run(position);
    return context.json({});
  };
}
