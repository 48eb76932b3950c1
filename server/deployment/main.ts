import { join } from "node:path";
import schema from "@velto/backend/convex/schema";
import { modules } from "./backend";
import { startDeployment } from "./deployment";
import { DataError } from "./log";

function setting(name: string): string {
  const value = process.env[name];
  if (!value) throw new Error(`${name} is not set.`);
  return value;
}

async function main(): Promise<void> {
  const origin = setting("VELTO_WEB_ORIGIN");
  const jwks = `${origin}/api/auth/convex/jwks`;
  const deployment = await startDeployment({
    dataFolder: join(setting("VELTO_DATA"), "deployment"),
    port: Number(process.env.VELTO_BACKEND_PORT ?? 0),
    modules,
    schema,
    auth: { issuer: origin, jwks },
    adminKey: setting("VELTO_ADMIN_KEY"),
    env: { AUTH_ISSUER: origin, AUTH_JWKS_URL: jwks },
  });
  let isEnding = false;
  const end = () => {
    if (isEnding) return;
    isEnding = true;
    void deployment.close().finally(() => process.exit());
  };
  process.on("SIGTERM", end);
  process.on("SIGINT", end);
  process.on("disconnect", end);
  process.send?.({ type: "ready", url: deployment.url });
}

// A function that forgot an await must not take all others down.
process.on("unhandledRejection", (error) => console.error("A promise failed unnoticed.", error));

main().catch((error: unknown) => {
  console.error(error instanceof DataError ? error.message : error);
  process.exit(1);
});
