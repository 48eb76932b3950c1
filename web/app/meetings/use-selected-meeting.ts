import { useListSelection } from "@/app/frame/inspector/use-list-selection";
import type { Meeting } from "./meeting-utils";
import { PAGE } from "./meetings-params";

export const isPending = ({ _id }: { _id: string }): boolean => _id.startsWith("pending:");

/**
 * The chosen meeting, or else the first that can be opened. List and inspector use the same rule. A meeting that has been
 * held isn't shown again beside the coming ones. Only the first page tells, since the list alone reads on: it would mark
 * another meeting than the one in whose notes the member writes.
 */
export const useSelectedMeeting = (meetings: readonly Meeting[]) =>
  useListSelection(
    "meetingId",
    meetings.find((meeting) => !isPending(meeting))?._id ?? "",
    (id) => !meetings.slice(0, PAGE).some(({ _id }) => _id === id),
  );
