import { createContext, use, useCallback } from "react";
import { authClient, requestThroughBridge, type SessionRecord } from "./auth-client";
import { desktop } from "../desktop";

/** Text of everything that makes a session another one: member, session and active organisation. */
export function sessionIdentity(session: SessionRecord | null | undefined): string | undefined {
  if (!session) return;
  const { user, session: record } = session;
  return `${user.id}:${record.id}:${String(record.activeOrganizationId)}`;
}

/** That of the workspace on screen, which follows the web service only once nothing is lost by it. */
export const ShownSession = createContext<SessionRecord | null>(null);

export function useShownSession(): SessionRecord | null {
  const { data } = authClient.useSession();
  return use(ShownSession) ?? data;
}

const TOKEN_ADDRESS = `${desktop.config.webUrl}/api/auth/convex/token`;
const LONGEST_WAIT = 10_000;
/** The session that has had a token: its workspace is open. */
let connected: string | undefined;

/** Signs the live connection in. A new identity makes a new accessor, so that its token is fetched at once. */
export function useAuth() {
  const { data, isPending } = authClient.useSession();
  const identity = sessionIdentity(useShownSession());
  const fetchAccessToken = useCallback(async () => (identity ? fetchToken(identity) : null), [identity]);
  return { fetchAccessToken, isAuthenticated: data !== null && data !== undefined, isLoading: isPending && !data };
}

/**
 * Without a token the live connection gives up, and the workspace goes with all that was typed there. So an open one
 * waits for the web service, however long it is away; only a session that has ended ends it.
 */
export async function fetchToken(identity: string): Promise<string | null> {
  for (let wait = 500; ; wait = Math.min(wait * 2, LONGEST_WAIT)) {
    const token = await askForToken(identity);
    if (token) connected = identity;
    if (token !== undefined || connected !== identity) return token ?? null;
    await new Promise((later) => setTimeout(later, wait));
  }
}

/**
 * Null when signed out, which the main process learns by it too; undefined when the service gave no answer of its own, or
 * a token for another organisation than that of the `identity`: what is on screen would be read and written there.
 */
export async function askForToken(identity?: string): Promise<string | null | undefined> {
  try {
    const response = await requestThroughBridge(TOKEN_ADDRESS);
    if (response.status === 401) return null;
    if (!response.ok) return undefined;
    const { token } = (await response.json()) as { token?: string };
    if (!token) return null;
    if (identity === undefined || identityOfToken(token) === identity) return token;
    authClient.$store.notify("$sessionSignal");
  } catch {}
  return undefined;
}

function identityOfToken(token: string): string {
  const claims = JSON.parse(atob(token.split(".")[1]!.replaceAll("-", "+").replaceAll("_", "/"))) as {
    sub: string;
    sessionId: string;
    activeOrganizationId?: string;
  };
  return `${claims.sub}:${claims.sessionId}:${claims.activeOrganizationId ?? null}`;
}
