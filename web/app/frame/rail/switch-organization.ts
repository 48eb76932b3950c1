import { toastManager } from "@velto/ui/components/toast";
import { pauseDialer } from "@/app/calls/entry/pause-dialer";
import { authClient } from "@/lib/auth/auth-client";
import { convex } from "@/lib/data/backend-client";
import { askBackendTime } from "@/lib/data/backend-clock";
import { waitForSaves, waitForSavesAndCalls } from "@/lib/data/save-before-leaving";
import { forgetListSelections } from "../inspector/list-selection-cookies";

/** The one notice about a change, from its beginning to what became of it. */
export const ORGANIZATION_NOTICE = "change-organization";
const RETRY_MS = 2000;
const LONGEST_WAIT = 8000;

let organizationSwitchPending = false;
/** The failure that the member was told of. The service may still carry the change out, when they have gone on here. */
let toldFailure: Error | undefined;

/**
 * Makes another organisation the active one. The main process notices that the session has changed and has the
 * workspace built anew; here only a failure is left to deal with.
 */
export async function switchOrganization(organizationId: string): Promise<void> {
  if (organizationSwitchPending) return;
  organizationSwitchPending = true;
  toldFailure = undefined;
  try {
    await waitForSavesAndCalls();
    await reachBackend();
    const resumeDialer = await soon(pauseDialer());
    const change = authClient.organization.setActive({ organizationId });
    const { error } = await soon(change).catch((failure: Error) => ({
      error: { message: failure.message, status: 0 },
    }));
    if (error) {
      resumeDialer();
      const failure = new Error(error.message || "Couldn't change organization. Try again.");
      const isRefused = error.status >= 400 && error.status < 500;
      if (!isRefused) toldFailure = failure;
      throw failure;
    }
    forgetListSelections();
    const token = await authClient.$fetch<{ token?: string }>("/convex/token");
    if (token.error || !token.data?.token)
      throw new Error(token.error?.message || "Couldn't refresh your session. Try again.");
  } finally {
    organizationSwitchPending = false;
  }
}

/** Without the backend the other workspace couldn't be read, and the member couldn't come back. */
async function reachBackend(): Promise<void> {
  // A laptop that has just woken up needs some seconds for its line.
  const end = performance.now() + LONGEST_WAIT;
  while (!convex.connectionState().isWebSocketConnected) {
    if (performance.now() > end) throw unreachable();
    await new Promise((later) => setTimeout(later, 100));
  }
  await soon(askBackendTime());
}

const unreachable = () => new Error("Velto can't be reached. Check your connection and try again.");

/** Without a connection the backend's client waits as long as that lasts, and the change would come unexpectedly. */
export function soon<Answer>(answer: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(unreachable()), LONGEST_WAIT);
    answer.then(resolve, reject).finally(() => clearTimeout(timer));
  });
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
 * minutes later. Members who were told that it failed, or have typed something meanwhile, stay where they are, and their
 * session is changed back, as long as they belong there.
 */
export async function mayLeaveOrganization(organizationId: string, isWanted: () => boolean): Promise<boolean> {
  try {
    if (toldFailure) throw toldFailure;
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
