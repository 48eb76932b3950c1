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

/** A member who switches back to a company only to look something up doesn't mean to go on dialing. */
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
 * Whether the workspace may follow the session into another organisation. A change whose answer was lost can take
 * effect minutes later: if the member has typed something meanwhile, workspace and session stay, as long as the member
 * belongs to the organisation.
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
