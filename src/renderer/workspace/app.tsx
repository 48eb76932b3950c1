import { QueryClientProvider } from "@tanstack/react-query";
import { ConvexProviderWithAuth } from "convex/react";
import { useMemo } from "react";
import { sessionIdentity, useAuth } from "@/lib/auth/use-auth";
import { convex } from "@/lib/data/backend-client";
import { queryClient } from "@/lib/data/query-client";
import { createWorkspaceRouter } from "../router/create-workspace-router";
import { AuthenticatedWorkspace } from "./authenticated-workspace";
import { useSession, useSessionChanges } from "./use-session";
import { WorkspaceLoading } from "./workspace-loading";

export function App() {
  const changing = useSessionChanges();
  // A later re-read of the session leaves the data in place, and with it the workspace and all that was typed there.
  const identity = sessionIdentity(useSession());
  if (changing || !identity) return <WorkspaceLoading />;
  return (
    <QueryClientProvider client={queryClient}>
      <ConvexProviderWithAuth client={convex} useAuth={useAuth}>
        <SessionWorkspace key={identity} />
      </ConvexProviderWithAuth>
    </QueryClientProvider>
  );
}

/** Everything that belongs to one session: its router, with the screens and their state. */
function SessionWorkspace() {
  const router = useMemo(createWorkspaceRouter, []);
  return <AuthenticatedWorkspace router={router} />;
}
