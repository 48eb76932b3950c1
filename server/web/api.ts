import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import { Hono } from "hono";
import type { Auth } from "./auth";

type Caller = { Variables: { userId: string; organizationId: string | null } };

const SETTINGS_ROLES = ["owner", "admin", "manager"];

/** The endpoints that the desktop program calls with the session of its user. */
export function apiEndpoints(auth: Auth, database: DatabaseSyncInstance): Hono<Caller> {
  const roleOf = database.prepare("SELECT role FROM member WHERE userId = ? AND organizationId = ?");
  const app = new Hono<Caller>();
  app.use(async (context, next) => {
    const session = await auth.api.getSession({ headers: context.req.raw.headers });
    if (!session) return context.json({ error: "Unauthorized" }, 401);
    context.set("userId", session.user.id);
    context.set("organizationId", session.session.activeOrganizationId ?? null);
    await next();
  });

  app.post("/voice/token", (context) => context.json(missing("Calls"), 501));
  app.get("/parse-loan-condition", (context) => context.json(missing("Reading conditions"), 501));
  app.post("/generation/generate-sequence-text", (context) => context.json(missing("Writing messages"), 501));
  app.post("/import/generate-mapping", (context) => context.json(missing("Matching columns"), 501));

  app.use("/desktop/settings", async (context, next) => {
    const member = roleOf.get(context.var.userId, context.var.organizationId) as { role: string } | undefined;
    if (!SETTINGS_ROLES.includes(member?.role ?? "")) {
      return context.json({ error: "You don't have permission to do this." }, 403);
    }
    await next();
  });
  app.get("/desktop/settings", (context) => context.json({}));
  app.post("/desktop/settings", async (context) => {
    const { operation } = await context.req.json<{ operation?: string }>().catch(() => ({ operation: undefined }));
    // The screens show these two failures in place; a secret that isn't sealed must never look like one that is.
    if (operation === "ingestTestLead") return context.json(missing("Sending a test lead"));
    if (operation === "testEllieMae") {
      return context.json({ status: "error", message: missing("Testing this connection").error });
    }
    if (operation === "encryptConnectionSecret") return context.json(missing("Storing this secret"), 501);
    return context.json({ error: "This operation doesn't exist." }, 400);
  });
  return app;
}

export function missing(feature: string): { error: string } {
  return { error: `${feature} isn't available on this server yet.` };
}
