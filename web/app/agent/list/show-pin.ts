import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs } from "convex/server";
import type { ChatDoc } from "../chat/chat-context";

export const MOST_PINNED = 100;

export type PinRequest = FunctionArgs<typeof api.chats.updateChatPinned>;

/** Pinned chats stand in their own group at once. `chats` are those that the caller shows. */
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
