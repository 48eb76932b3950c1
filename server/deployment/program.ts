import { join } from "node:path";
import schema from "@velto/backend/convex/schema";
import { setting } from "../setting";
import { modules } from "./backend";
import { startDeployment } from "./deployment";
import { serveSupervised } from "./supervised";

/** The deployment of the program's own functions, with the settings that the start script gives. */
export async function serve(): Promise<void> {
  const origin = setting("VELTO_WEB_ORIGIN");
  const jwks = `${origin}/api/auth/convex/jwks`;
  await serveSupervised((given) =>
    startDeployment({
      ...given,
      dataFolder: join(setting("VELTO_DATA"), "deployment"),
      modules,
      schema,
      auth: { issuer: origin, jwks },
      adminKey: setting("VELTO_ADMIN_KEY"),
      env: { AUTH_ISSUER: origin, AUTH_JWKS_URL: jwks },
    }),
  );
}
