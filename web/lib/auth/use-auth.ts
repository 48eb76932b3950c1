import { createContext, use, useCallback } from "react";
import { authClient, requestThroughBridge, type SessionRecord } from "./auth-client";
import { desktop } from "../desktop";

/** Identifies a session by its member, session id and active organisation. */
export function sessionIdentity(session: SessionRecord | null | undefined): string | undefined {
  if (!session) return;
  const { user, session: record } = session;
  return `${user.id}:${record.id}:${String(record.activeOrganizationId)}`;
}

/** The session of the workspace on screen. It follows the web service only once nothing would be lost. */
export const ShownSession = createContext<SessionRecord | null>(null);

export function useShownSession(): SessionRecord | null {
  const { data } = authClient.useSession();
  return use(ShownSession) ?? data;
}

const TOKEN_ADDRESS = `${desktop.config.webUrl}/api/auth/convex/token`;
const LONGEST_WAIT = 10_000;
/** The last session that got a token: its workspace is open. */
let connected: string | undefined;

/** Signs the live connection in. A new identity makes a new token function, so that its token is fetched at once. */
export function useAuth() {
  const { data, isPending } = authClient.useSession();
  const identity = sessionIdentity(useShownSession());
  const fetchAccessToken = useCallback(async () => (identity ? fetchToken(identity) : null), [identity]);
  return { fetchAccessToken, isAuthenticated: data !== null && data !== undefined, isLoading: isPending && !data };
}

/**
 * Without a token the live connection gives up, and the workspace closes with all that was typed there. So an open
 * workspace waits for the web service, however long it is away; only the end of the session closes it.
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
 * Null when signed out, which also tells the main process. Undefined when the service gave no answer of its own, or a
 * token for another organisation than that of the `identity`: with that token the screen would read and write in the
 * wrong organisation.
 */
export async function askForToken(identity?: string): Promise<string | null | undefined> {
  try {
    const response = await requestThroughBridge(TOKEN_ADDRESS);
    if (response.status === 401) return null;
    if (!response.ok) return undefined;
    const { token, isLast } = (await response.json()) as { token?: string; isLast?: true };
    if (!token) return null;
    // The main process keeps the last token for windows that open while the service is away. An open one has it already.
    if (isLast && connected === identity) return undefined;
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
