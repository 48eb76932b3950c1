import { api } from "@velto/backend/convex/_generated/api";
import { type ReactNode, Suspense } from "react";
import { useFastQuery } from "@/lib/data/queries";
import { notFound } from "@/lib/navigation/signals";

const ADMIN_ROLES: readonly string[] = ["admin", "org:admin"];

export const isWorkspaceAdmin = (role: string): boolean => ADMIN_ROLES.includes(role);

/** Screens of the whole organisation. The backend decides what they hold; others don't get to see them at all. */
export function AdminWorkspace({ children }: { children?: ReactNode }) {
  return (
    <Suspense>
      <RequireWorkspaceAdmin>{children}</RequireWorkspaceAdmin>
    </Suspense>
  );
}

function RequireWorkspaceAdmin({ children }: { children?: ReactNode }) {
  const { role } = useFastQuery(api.organizationMemberships.getSelf, {});
  return isWorkspaceAdmin(role) ? children : notFound();
}
