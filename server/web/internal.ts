import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import { Hono } from "hono";
import { sameText } from "./hand-off";
import { keepName } from "./internal/keep-name";
import { sendMail } from "./internal/send-mail";
import type { Mail } from "./mail";

/** Endpoints for the backend, opened by a key that only backend and web service know. */
export function internalEndpoints(database: DatabaseSyncInstance, adminKey: string, mail: Mail): Hono {
  const app = new Hono();
  app.use(async (context, next) => {
    const isBackend = sameText(context.req.header("authorization") ?? "", `Convex ${adminKey}`);
    return isBackend ? next() : context.json({ error: "Unauthorized" }, 401);
  });
  app.post("/reached", (context) => context.json({}));
  app.post("/names", keepName(database));
  app.post("/mail", sendMail(database, mail));
  return app;
}
