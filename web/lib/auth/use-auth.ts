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
const LONGEST_WAIT = 10_000;
/** The session that has had a token: its workspace is open. */
let connected: string | undefined;

/** Signs the live connection in. A new identity makes a new accessor, so that its token is fetched at once. */
export function useAuth() {
  const { data, isPending } = authClient.useSession();
  const identity = sessionIdentity(data);
  const fetchAccessToken = useCallback(async () => (identity ? fetchToken(identity) : null), [identity]);
  return { fetchAccessToken, isAuthenticated: data !== null && data !== undefined, isLoading: isPending && !data };
}

/**
 * Without a token the live connection gives up, and the workspace goes with all that was typed there. So an open one
 * waits for the web service, however long it is away; only a session that has ended ends it.
 */
export async function fetchToken(identity: string): Promise<string | null> {
  for (let wait = 500; ; wait = Math.min(wait * 2, LONGEST_WAIT)) {
    const token = await askForToken();
    if (token) connected = identity;
    if (token !== undefined || connected !== identity) return token ?? null;
    await new Promise((later) => setTimeout(later, wait));
  }
}

/** Null when signed out, which the main process learns by it too; undefined when the service gave no answer of its own. */
export async function askForToken(): Promise<string | null | undefined> {
  try {
    const response = await requestThroughBridge(TOKEN_ADDRESS);
    if (response.status === 401) return null;
    return response.ok ? (((await response.json()) as { token?: string }).token ?? null) : undefined;
  } catch {
    return undefined;
  }
}
