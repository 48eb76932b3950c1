import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";
import { BackendError } from "@/lib/data/readable-error";
import { thisComputer } from "./this-computer";

export type DialerState = FunctionReturnType<typeof api.dialer.getDialerState>;

export type DialerView =
  | "not_setup"
  | "paused"
  | "claiming"
  | "waiting"
  | "working_will_auto_advance"
  | "working_will_pause";

export function dialerView({ dialerState, currentTask, nextCandidateId }: DialerState): DialerView {
  if (!dialerState) return "not_setup";
  const { enabled } = dialerState;
  if (currentTask) return enabled ? "working_will_auto_advance" : "working_will_pause";
  if (!enabled) return "paused";
  return nextCandidateId ? "claiming" : "waiting";
}

/** Only the computer where the member has started the dialer calls; the others show that it is on. */
export const isDialingHere = ({ dialerState }: DialerState): boolean =>
  !dialerState?.computer || dialerState.computer === thisComputer;

/** What the member can do about a call that couldn't be started. */
export const getStartFailureMessage = (error: unknown): string =>
  error instanceof BackendError && error.code === "DIALER_NO_CALLER_ID"
    ? "Enable a system phone number for calls, then resume dialing."
    : "Check voice settings, then resume dialing.";
