import { toastManager } from "@velto/ui/components/toast";
import { useEffect, useState } from "react";
import { authClient } from "@/lib/auth/auth-client";
import { convex } from "@/lib/data/backend-client";
import { convexQueries, queryClient } from "@/lib/data/query-client";
import { desktop, desktopAuth } from "@/lib/desktop";

/**
 * Follows the main process when the session becomes another one. True while the new session is read: nothing of the
 * old one may be shown meanwhile.
 */
export function useSessionChanges(): boolean {
  const [changing, setChanging] = useState(false);
  useEffect(
    () =>
      desktop.onSessionChanged(() => {
        setChanging(true);
        void readNewSession().finally(() => setChanging(false));
      }),
    [],
  );
  useEffect(
    () =>
      desktopAuth.onAuthError(({ message }) => {
        toastManager.add({
          type: "error",
          title: "Unable to Sign In",
          description: message || "Try signing in again.",
        });
      }),
    [],
  );
  return changing;
}

async function readNewSession(): Promise<void> {
  convex.clearAuth();
  queryClient.clear();
  convexQueries.forget();
  await authClient.getSession({ query: { disableCookieCache: true } });
  authClient.$store.notify("$sessionSignal");
}
