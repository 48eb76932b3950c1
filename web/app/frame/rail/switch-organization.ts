import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import { authClient } from "@/lib/auth/auth-client";
import { convex } from "@/lib/data/backend-client";
import { waitForSaves, waitForSavesAndCalls } from "@/lib/data/save-before-leaving";
import { forgetListSelections } from "../inspector/list-selection-cookies";

/** The one notice about a change, from its beginning to what became of it. */
export const ORGANIZATION_NOTICE = "change-organization";
const RETRY_MS = 2000;

let organizationSwitchPending = false;

/**
 * Makes another organisation the active one. The main process notices that the session has changed and has the
 * workspace built anew; here only a failure is left to deal with.
 */
export async function switchOrganization(organizationId: string): Promise<void> {
  if (organizationSwitchPending) return;
  organizationSwitchPending = true;
  try {
    await waitForSavesAndCalls();
    await pauseDialer();
    const { error } = await authClient.organization.setActive({ organizationId });
    if (error) throw new Error(error.message || "Couldn't change organization. Try again.");
    forgetListSelections();
    const token = await authClient.$fetch<{ token?: string }>("/convex/token");
    if (token.error || !token.data?.token)
      throw new Error(token.error?.message || "Couldn't refresh your session. Try again.");
  } finally {
    organizationSwitchPending = false;
  }
}

/** Whoever comes back for a look doesn't mean to call somebody. */
async function pauseDialer(): Promise<void> {
  const { dialerState } = await convex.query(api.dialer.getDialerState, {});
  if (dialerState?.enabled) await convex.mutation(api.dialer.setDialerEnabled, { enabled: false });
}

export function showSwitchFailure(error: unknown): void {
  toastManager.add({
    id: ORGANIZATION_NOTICE,
    type: "error",
    title: "Couldn't change organization",
    description: error instanceof Error ? error.message : "Check your connection and try again.",
  });
}

/**
 * Whether the workspace may follow the session into another organisation. A change that got no answer can happen
 * minutes later: whoever has typed something meanwhile stays, and so does the session, as long as they belong there.
 */
export async function mayLeaveOrganization(organizationId: string, isWanted: () => boolean): Promise<boolean> {
  try {
    await waitForSaves();
    return true;
  } catch (reason) {
    while (isWanted()) {
      const answer = await authClient.organization.setActive({ organizationId }).catch(() => undefined);
      if (answer && !answer.error) {
        showSwitchFailure(reason);
        return false;
      }
      const status = answer?.error?.status ?? 0;
      if (status >= 400 && status < 500) return true;
      await new Promise((later) => setTimeout(later, RETRY_MS));
    }
    return false;
  }
}
