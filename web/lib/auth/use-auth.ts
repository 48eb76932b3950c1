import { useCallback } from "react";
import { authClient, requestThroughBridge, type SessionRecord } from "./auth-client";
import { desktop } from "../desktop";

/** Text of everything that makes a session another one: member, session and active organisation. */
export function sessionIdentity(session: SessionRecord | null | undefined): string | undefined {
  if (!session) return;
  const { user, session: record } = session;
  return `${user.id}:${record.id}:${String(record.activeOrganizationId)}`;
}

const TOKEN_ADDRESS = `${desktop.config.webUrl}/api/auth/convex/token`;
let lastToken: { identity: string; token: string } | undefined;

/** Signs the live connection in. A new identity makes a new accessor, so that its token is fetched at once. */
export function useAuth() {
  const { data, isPending } = authClient.useSession();
  const identity = sessionIdentity(data);
  const fetchAccessToken = useCallback(async () => (identity ? fetchToken(identity) : null), [identity]);
  return { fetchAccessToken, isAuthenticated: data !== null && data !== undefined, isLoading: isPending && !data };
}

async function fetchToken(identity: string): Promise<string | null> {
  try {
    const response = await requestThroughBridge(TOKEN_ADDRESS);
    if (response.status === 401) return null;
    const { token }: { token?: string } = response.ok ? ((await response.json()) as { token?: string }) : {};
    if (token) lastToken = { identity, token };
  } catch {
    // The web service can't be reached: a token that still holds keeps the workspace open meanwhile.
  }
  return lastToken?.identity === identity && expiresLater(lastToken.token) ? lastToken.token : null;
}

function expiresLater(token: string): boolean {
  const payload = token.split(".")[1]?.replaceAll("-", "+").replaceAll("_", "/") ?? "";
  const { exp }: { exp?: number } = JSON.parse(atob(payload)) as { exp?: number };
  return exp !== undefined && exp * 1000 > Date.now();
}
