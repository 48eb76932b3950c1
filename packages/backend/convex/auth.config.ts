import type { AuthConfig } from "convex/server";

/** The sign-in service issues the tokens; where it lives is a setting of the deployment. */
export default {
  providers: [
    {
      type: "customJwt",
      applicationID: "convex",
      algorithm: "RS256",
      issuer: process.env.AUTH_ISSUER!,
      jwks: process.env.AUTH_JWKS_URL!,
    },
  ],
} satisfies AuthConfig;
