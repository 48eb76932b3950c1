import type { DesktopUser } from "../preload/desktop-types";
import { isRecord, parseJson } from "../validation/record";
import type { Send } from "./client";

export const SESSION_PATH = "/api/auth/get-session";
const FIRST_LOOK_MS = 5000;

interface SessionData {
  user?: DesktopUser | null;
  session?: { id: string; activeOrganizationId?: string | null } | null;
}

export interface SessionState {
  pending: boolean;
  data: SessionData | null;
  /** Without a status when no answer came at all. */
  error: { status?: number } | null;
}

export interface SessionStore {
  /** Tells whether the service has answered. */
  refetch: () => Promise<boolean>;
  /** The member has signed out here; an answer that is still on its way doesn't change that. */
  end: () => void;
  subscribe: (listener: (state: SessionState) => void) => () => void;
}

/** The member's session as the web service last told it. Only the service can end it: an outage keeps the last one. */
export function makeSessionStore(send: Send, webUrl: string): SessionStore {
  const url = new URL(`${SESSION_PATH}?disableCookieCache=true`, webUrl);
  const listeners = new Set<(state: SessionState) => void>();
  let state: SessionState = { pending: true, data: null, error: null };
  let era = 0;

  const settle = (next: Partial<SessionState>) => {
    state = { ...state, ...next, pending: false };
    for (const listener of listeners) listener(state);
  };

  return {
    async refetch() {
      const begun = era;
      try {
        // No window is shown before the first answer.
        const { status, body } = await send({ url, ...(state.pending && { timeoutMs: FIRST_LOOK_MS }) });
        if (era !== begun) return true;
        const data = status === 200 ? sessionOf(parseJson(body)) : undefined;
        if (data !== undefined) settle({ data, error: null });
        else if (status === 401) settle({ data: null, error: { status } });
        // A 200 with any other page in it, as a hotel's network sends, counts as no answer.
        else settle({ error: status === 200 ? {} : { status } });
        return data !== undefined || status === 401;
      } catch (error) {
        if (era === begun) settle({ error: {} });
        throw error;
      }
    },
    end() {
      era += 1;
      settle({ data: null, error: null });
    },
    subscribe(listener) {
      listeners.add(listener);
      listener(state);
      return () => listeners.delete(listener);
    },
  };
}

/** Null when signed out, undefined when the answer isn't the service's own. */
function sessionOf(value: unknown): SessionData | null | undefined {
  if (value === null) return null;
  return isRecord(value) && "user" in value && "session" in value ? (value as SessionData) : undefined;
}

/** Identifies member, session and organisation; null when nobody is signed in. */
export function sessionKey(data: SessionData | null): string | null {
  if (!data?.user?.id || !data.session?.id) return null;
  return JSON.stringify([data.user.id, data.session.id, data.session.activeOrganizationId ?? null]);
}
