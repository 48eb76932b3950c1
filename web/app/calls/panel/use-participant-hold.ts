import { api } from "@velto/backend/convex/_generated/api";
import { useSave } from "@/lib/data/use-save";
import { isShownHeld, type Participant } from "./call-details";

/** Puts a participant on hold, or takes them back. */
export function useParticipantHold(): (participant: Participant) => void {
  const setHold = useSave(api.voiceCallParticipants.setHold, {
    title: "Unable to change hold",
    advice: "Please try again.",
    show: (store, { participantId, held }) => {
      for (const { args, value } of store.getAllQueries(api.voiceCallParticipants.list)) {
        if (!value?.some(({ _id }) => _id === participantId)) continue;
        const rows = value.map((row) =>
          row._id === participantId ? { ...row, requestedHeld: held, holdError: undefined } : row,
        );
        store.setQuery(api.voiceCallParticipants.list, args, rows);
      }
    },
  });
  return (participant) => void setHold({ participantId: participant._id, held: !isShownHeld(participant) });
}
