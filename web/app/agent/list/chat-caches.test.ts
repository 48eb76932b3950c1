import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import { expect, test } from "vitest";
import { QueryStore } from "@/testing/query-store";
import { showStartedChat } from "../composer/start-chat";
import { showPin } from "./show-pin";

const FIRST = { paginationOpts: { cursor: null, numItems: 20 } };

const rynSession = { sessionId: "s" };

/** A window that shows a member's chats, and the backend behind it. */
async function openChats() {
  const nora = (await addOrganization(startBackend(), "one", { Nora: "admin" })).as("Nora");
  const start = async (title: string) => {
    await nora.mutation(api.chats.create, {});
    const { _id: id } = (await nora.query(api.chats.getPending, {}))!;
    await nora.mutation(api.chats.updateChat, { id, update: { isPending: false, title, rynSession } });
    return id;
  };
  const read = async () => ({
    pending: await nora.query(api.chats.getPending, {}),
    listed: (await nora.query(api.chats.list, FIRST)).page,
    pinned: await nora.query(api.chats.listMyPinned, {}),
  });
  const shownIn = (store: QueryStore) => ({
    pending: store.getQuery(api.chats.getPending, {}),
    listed: store.getQuery(api.chats.list, FIRST)!.page,
    pinned: store.getQuery(api.chats.listMyPinned, {}),
  });
  const open = async () => {
    const { pending, listed, pinned } = await read();
    return new QueryStore()
      .add(api.chats.getPending, {}, pending)
      .add(api.chats.list, FIRST, { page: listed, isDone: true, continueCursor: "" })
      .add(api.chats.listMyPinned, {}, pinned);
  };
  return { nora, start, read, open, shownIn };
}

test("what a change shows at once is what the backend makes of it", async () => {
  const { nora, start, read, open, shownIn } = await openChats();
  const first = await start("First");
  await nora.mutation(api.chats.create, {});
  const { _id } = (await nora.query(api.chats.getPending, {}))!;
  await nora.mutation(api.chats.updateChat, { id: _id, update: { rynSession } });
  const draft = (await nora.query(api.chats.getPending, {}))!;
  await nora.mutation(api.chats.updateChat, { id: draft._id, update: { pendingUserText: "Sec" } });

  const started = { id: draft._id, update: { isPending: false as const, title: "Second" } };
  let store = await open();
  showStartedChat(store, started, { ...draft, pendingUserText: "Sec" });
  await nora.mutation(api.chats.updateChat, started);
  expect(shownIn(store)).toEqual(await read());

  for (const request of [
    { id: first, pinned: true },
    { id: draft._id, pinned: true },
    { id: first, pinned: false },
  ]) {
    store = await open();
    showPin([])(store, request);
    await nora.mutation(api.chats.updateChatPinned, request);
    expect(shownIn(store)).toEqual(await read());
  }
});
