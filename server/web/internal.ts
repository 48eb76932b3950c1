import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import { Hono } from "hono";
import { sameText } from "./hand-off";
import { keepName } from "./internal/keep-name";

/** What the backend asks of this service, with the key that only the two of them know. */
export function internalEndpoints(database: DatabaseSyncInstance, adminKey: string): Hono {
  const app = new Hono();
  app.use(async (context, next) => {
    const isBackend = sameText(context.req.header("authorization") ?? "", `Convex ${adminKey}`);
    return isBackend ? next() : context.json({ error: "Unauthorized" }, 401);
  });
  app.post("/names", keepName(database));
  return app;
}
