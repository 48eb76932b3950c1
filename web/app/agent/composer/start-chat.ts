import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs } from "convex/server";
import type { ChatDoc } from "../chat/chat-context";
import { chatDisplayText } from "../chat/chat-text";

const LONGEST_TITLE = 100;

/** The first words of a chat, without half a letter at the end. */
export const chatTitle = (text: string): string =>
  chatDisplayText(text.trim())
    .slice(0, LONGEST_TITLE)
    .replace(/[\uD800-\uDBFF]$/, "");

/** The draft is a chat at once: it leads the list, and the next draft can begin. */
export function showStartedChat(
  store: OptimisticLocalStore,
  { id, update }: FunctionArgs<typeof api.chats.updateChat>,
  draft: ChatDoc | undefined,
): void {
  if (!draft) return;
  const { pendingUserText: _typed, ...rest } = draft;
  const started: ChatDoc = { ...rest, ...update, isPending: false };
  if (store.getQuery(api.chats.getPending, {})?._id === id) store.setQuery(api.chats.getPending, {}, null);
  const chatEvents = store.getQuery(api.chats.get, { id })?.chatEvents ?? [];
  store.setQuery(api.chats.get, { id }, { chat: started, chatEvents });
  for (const { args, value } of store.getAllQueries(api.chats.list)) {
    const isFirstPage = value && args.paginationOpts.cursor === null && !args.searchQuery;
    if (isFirstPage && !value.page.some(({ _id }) => _id === id))
      store.setQuery(api.chats.list, args, { ...value, page: [started, ...value.page] });
  }
}
