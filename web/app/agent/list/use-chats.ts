import { api } from "@velto/backend/convex/_generated/api";
import { useFastPaginatedQuery, usePaginatedQuery } from "@/lib/data/paginated-queries";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { useSingleFlight } from "@/lib/data/use-single-flight";
import type { ChatDoc } from "../chat/chat-context";
import { type PinRequest, showPin } from "./show-pin";

export const useChats = () => useFastPaginatedQuery(api.chats.list);
export const useFoundChats = (words: string) =>
  usePaginatedQuery(api.chats.list, words ? { searchQuery: words } : "skip", { initialNumItems: 50 });
export const usePinnedChats = () => useFastQuery(api.chats.listMyPinned);

/** `chats` are those that the caller shows: a newly pinned one is looked up among them last. */
export function useUpdateChatPinned(chats: readonly ChatDoc[]) {
  const options = { show: showPin(chats) };
  const pin = useSave(api.chats.updateChatPinned, { title: "Couldn’t Pin Chat", ...options });
  const unpin = useSave(api.chats.updateChatPinned, { title: "Couldn’t Unpin Chat", ...options });
  const updateChatPinned = (args: PinRequest) => (args.pinned ? pin(args) : unpin(args));
  return { updateChatPinned, tryUpdateChatPinned: useSingleFlight(updateChatPinned) };
}
