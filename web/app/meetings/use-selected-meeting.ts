import { useListSelection } from "@/app/frame/inspector/use-list-selection";
import type { Meeting } from "./meeting-utils";

export const isPending = ({ _id }: { _id: string }): boolean => _id.startsWith("pending:");

/**
 * The chosen meeting, or else the first that can be opened. List and inspector use the same rule. A meeting that has been
 * held isn't shown again beside the coming ones.
 */
export const useSelectedMeeting = (meetings: readonly Meeting[]) =>
  useListSelection(
    "meetingId",
    meetings.find((meeting) => !isPending(meeting))?._id ?? "",
    (id) => !meetings.some(({ _id }) => _id === id),
  );
