import { api } from "@velto/backend/convex/_generated/api";
import type { SnapshotCall } from "@velto/voice/state/snapshot";
import { useQuery } from "@/lib/data/queries";
import { type CallDetails, describeCall } from "./call-details";

/** Joins what this computer and the call's record know of a call. */
export function useCallDetails(call: SnapshotCall): CallDetails {
  const args = call.voiceCallId ? { id: call.voiceCallId } : "skip";
  const info = useQuery(api.voiceCalls.getCallInfo, args);
  const participants = useQuery(api.voiceCallParticipants.list, args);
  return describeCall(call, info ?? undefined, participants);
}
