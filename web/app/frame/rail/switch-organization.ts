import { authClient } from "@/lib/auth/auth-client";
import { handOver } from "@/lib/data/hand-over";

let organizationSwitchPending = false;

/**
 * Makes another organisation the active one. The main process notices that the session has changed and has the
 * workspace built anew; here only a failure is left to deal with.
 */
export async function switchOrganization(organizationId: string): Promise<void> {
  if (organizationSwitchPending) return;
  organizationSwitchPending = true;
  try {
    await handOver();
    const { error } = await authClient.organization.setActive({ organizationId });
    if (error) throw new Error(error.message || "Couldn't change organization. Try again.");
    const token = await authClient.$fetch<{ token?: string }>("/convex/token");
    if (token.error || !token.data?.token)
      throw new Error(token.error?.message || "Couldn't refresh your session. Try again.");
  } finally {
    organizationSwitchPending = false;
  }
}
