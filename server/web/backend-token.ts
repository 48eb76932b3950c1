import { randomUUID } from "node:crypto";
import type { BetterAuthPlugin } from "better-auth";
import { createAuthEndpoint, sessionMiddleware } from "better-auth/api";
import { jwt, signJWT, type JwtOptions } from "better-auth/plugins/jwt";
import type { Mirror } from "./mirror";

/**
 * Longer than a working day, so that members can go on working while this service is away. The backend checks the
 * session too.
 */
const LASTS = "12h";

/** Tokens for the backend, and the public keys that it checks them with. */
export function backendTokenPlugins(origin: string, tellSession: Mirror["tellSession"]) {
  const options: JwtOptions = {
    disableSettingJwtHeader: true,
    jwks: { jwksPath: "/convex/jwks", keyPairConfig: { alg: "RS256" } },
    jwt: { issuer: origin, audience: "convex", expirationTime: LASTS },
  };
  const endpoint = {
    id: "backend-token",
    endpoints: {
      getBackendToken: createAuthEndpoint("/convex/token", { method: "GET", use: [sessionMiddleware] }, async (ctx) => {
        const { user, session } = ctx.context.session;
        const organizationId = (session.activeOrganizationId as string | null) ?? undefined;
        await tellSession({ sessionId: session.id, userId: user.id, organizationId });
        const payload = {
          sub: user.id,
          iat: Math.floor(Date.now() / 1000),
          // Two tokens of one second must differ: the client plans no refresh when it gets the same text twice.
          jti: randomUUID(),
          sessionId: session.id,
          activeOrganizationId: organizationId,
          email: user.email,
          name: user.name,
        };
        return ctx.json({ token: await signJWT(ctx, { options, payload, header: { typ: "JWT" } }) });
      }),
    },
  } satisfies BetterAuthPlugin;
  return [jwt(options), endpoint] as const;
}
