import { eventId } from "@velto/agent-chat/event-order";
import type { AgentChatEvent, AgentHappening } from "@velto/agent-chat/events";
import { beforeEach, expect, test } from "vitest";
import { api, internal } from "./_generated/api";
import { addOrganization, type Backend, type Organization, startBackend } from "./lib/fixture.support";

let nora: ReturnType<Organization["as"]>;
let caleb: typeof nora;
let backend: Backend;
beforeEach(async () => {
  backend = startBackend();
  const company = await addOrganization(backend, "Tallow", { Nora: "admin", Caleb: "loan_officer" });
  nora = company.as("Nora");
  caleb = company.as("Caleb");
});

const at = "2026-01-05T10:00:00.000Z";
const event = (index: number, happening: AgentHappening, session = "s"): AgentChatEvent => ({
  ...happening,
  index,
  meta: { id: eventId(session, index), at, deliveryIds: [] },
});
const piece = (index: number, text: string) =>
  event(index, { type: "text.delta", data: { turnId: "t", messageId: "t", partIndex: 0, text } });

async function startedChat() {
  await nora.mutation(api.chats.create, {});
  const { _id: id } = (await nora.query(api.chats.getPending, {}))!;
  return id;
}

test("a member has one draft, which becomes a chat with its first message", async () => {
  const id = await startedChat();
  await nora.mutation(api.chats.create, {});
  await nora.mutation(api.chats.updateChat, { id, update: { pendingUserText: "Hel" } });
  expect(await nora.query(api.chats.getPending, {})).toMatchObject({
    _id: id,
    pendingUserText: "Hel",
    title: "New Chat",
  });
  await nora.mutation(api.chats.updateChat, { id, update: { isPending: false, title: "Hello" } });
  await nora.mutation(api.chats.updateChat, { id, update: { pendingUserText: "Hello" } });
  expect(await nora.query(api.chats.getPending, {})).toBeNull();
  const { chat } = await nora.query(api.chats.get, { id });
  expect(chat).toMatchObject({ isPending: false, title: "Hello" });
  expect(chat.pendingUserText).toBeUndefined();
  await expect(caleb.query(api.chats.get, { id })).rejects.toThrow("no longer exists");
});

test("events keep their order, whatever is sent again, and a text grows in one row", async () => {
  const id = await startedChat();
  const started = event(0, { type: "turn.started", data: { turnId: "t" } });
  const ended = event(4, { type: "turn.completed", data: { turnId: "t" } });
  const save = (...events: AgentChatEvent[]) => nora.mutation(api.chats.persistSnapshot, { chatId: id, events });
  await save(started, piece(1, "One "), piece(2, "two "));
  await save(piece(2, "two "), piece(3, "three"), ended);
  await save(piece(1, "One "), piece(2, "two "), piece(3, "three"), ended);
  const next = event(0, { type: "turn.started", data: { turnId: "u" } }, "later");
  await save(next);
  await save(ended, next);
  const { chatEvents } = await nora.query(api.chats.get, { id });
  expect(chatEvents.map((row) => row.event)).toEqual([started, piece(3, "One two three"), ended, next]);
});

test("a chat that went on for years opens with its latest turns", async () => {
  const id = await startedChat();
  const turn = (turnId: string) => [
    event(0, { type: "turn.started", data: { turnId } }, turnId),
    event(1, { type: "action.result", data: { turnId, toolCallId: "", output: "Found. ".repeat(45_000) } }, turnId),
    event(2, { type: "turn.completed", data: { turnId } }, turnId),
  ];
  // Together these are more than one transaction may read.
  for (let count = 0; count < 60; count++)
    await nora.mutation(api.chats.persistSnapshot, { chatId: id, events: turn(`${count}`) });
  const { chatEvents } = await nora.query(api.chats.get, { id });
  expect(chatEvents.length % 3).toBe(0);
  expect(chatEvents.slice(-3).map((row) => row.event)).toEqual(turn("59"));
});

test("a chat shows that it waits for its member, and an answer that no page has shown", async () => {
  const id = await startedChat();
  const owner = { userId: "Nora", organizationId: "Tallow" };
  await backend.mutation(internal.agentSessions.open, { ...owner, sessionId: "s", context: {} });
  await nora.mutation(api.chats.updateChat, { id, update: { isPending: false, rynSession: { sessionId: "s" } } });
  const events = [
    event(0, { type: "turn.started", data: { turnId: "t" } }),
    event(1, { type: "turn.completed", data: { turnId: "t" } }),
  ];
  const attention = async () => (await nora.query(api.chats.get, { id })).chat.attention;
  const go = (status: "running" | "waiting" | "idle", from = 0, happened: AgentChatEvent[] = []) =>
    backend.mutation(internal.agentSessions.append, {
      sessionId: "s",
      from,
      events: happened,
      state: { status, context: {} },
    });
  await go("running", 0, events.slice(0, 1));
  expect(await attention()).toBeUndefined();
  await go("waiting", 1);
  expect(await attention()).toBe("waiting");
  await go("running", 1);
  expect(await attention()).toBeUndefined();
  await go("idle", 1, events.slice(1));
  expect(await attention()).toBe("answered");
  await nora.mutation(api.chats.persistSnapshot, { chatId: id, events: events.slice(0, 1) });
  expect(await attention()).toBe("answered");
  await nora.mutation(api.chats.persistSnapshot, { chatId: id, events });
  expect(await attention()).toBeUndefined();
  // A chat whose answer a page has shown counts as seen, also when the session's state was stored later.
  await go("running", 2);
  await go("idle", 2);
  expect(await attention()).toBeUndefined();
});
