import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs } from "convex/server";
import { useFastPaginatedQuery } from "@/lib/data/paginated-queries";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import type { ChatDoc } from "../chat/chat-context";

export const MOST_PINNED = 100;

export const useChats = () => useFastPaginatedQuery(api.chats.list);
export const usePinnedChats = () => useFastQuery(api.chats.listMyPinned);

/** `chats` are those that the caller shows: a newly pinned one is looked up among them last. */
export function useUpdateChatPinned(chats: readonly ChatDoc[]) {
  const options = { show: showPin(chats) };
  const pin = useSave(api.chats.updateChatPinned, { title: "Couldn’t Pin Chat", ...options });
  const unpin = useSave(api.chats.updateChatPinned, { title: "Couldn’t Unpin Chat", ...options });
  return (args: PinRequest) => (args.pinned ? pin(args) : unpin(args));
}

type PinRequest = FunctionArgs<typeof api.chats.updateChatPinned>;

export const showPin =
  (chats: readonly ChatDoc[]) =>
  (store: OptimisticLocalStore, { id, pinned }: PinRequest): void => {
    const current = store.getQuery(api.chats.listMyPinned, {});
    if (!current) return;
    const show = (next: ChatDoc[]) => store.setQuery(api.chats.listMyPinned, {}, next);
    if (!pinned) return show(current.filter(({ _id }) => _id !== id));
    if (current.length >= MOST_PINNED || current.some(({ _id }) => _id === id)) return;
    const listed = store.getAllQueries(api.chats.list).flatMap(({ value }) => value?.page ?? []);
    const chat = store.getQuery(api.chats.get, { id })?.chat ?? [...listed, ...chats].find(({ _id }) => _id === id);
    if (chat) show([chat, ...current]);
  };
