import { accessControl, organizationRoles } from "@velto/definitions/organization-roles";
import { inferAdditionalFields, organizationClient } from "better-auth/client/plugins";
import { createAuthClient } from "better-auth/react";
import { desktop } from "../desktop";
import { bridgeResponse } from "../desktop-fetch";

const origin = desktop.config.webUrl;

/** The page never holds the session: the main process sends each request with it. */
export async function requestThroughBridge(input: RequestInfo | URL, options: RequestInit = {}): Promise<Response> {
  const url = new URL(input instanceof Request ? input.url : input);
  if (url.origin !== origin) throw new Error("Invalid authentication origin.");
  const { method = "GET", body } = options;
  return bridgeResponse(
    await desktop.authRequest({
      path: url.pathname + url.search,
      method,
      body: typeof body === "string" ? body : undefined,
    }),
  );
}

export const authClient = createAuthClient({
  baseURL: `${origin}/api/auth`,
  // The standard plugins would follow a redirect that an answer names.
  disableDefaultFetchPlugins: true,
  fetchOptions: { customFetchImpl: requestThroughBridge },
  plugins: [
    organizationClient({ ac: accessControl, roles: organizationRoles }),
    inferAdditionalFields({ user: { canCreateOrganizations: { type: "boolean", input: false } } }),
  ],
});

export type SessionRecord = typeof authClient.$Infer.Session;
