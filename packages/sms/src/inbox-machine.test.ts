/*
 * Runs the inbox machine as a live actor and checks it from outside: by the events it emits, by
 * the threads in its context and by its views. The tests get their machine from open, except the
 * one that needs a start that fails. Most follow one rule with fixed times and read the result
 * right after the event, since events take effect at once. The last runs two inboxes against a
 * small store with random losses, repeats and delays, and asks only how things stand at the end.
 */
import { dice } from "@velto/utils/testing/dice";
import { describe, expect, it } from "vitest";
import { createActor } from "xstate";
import type { SendRequest } from "./conversation";
import { type InboxEvent, inboxMachine } from "./inbox-machine";
import type { ConversationId, Message } from "./records";
import { input, message, viewer } from "./testing.support";
import { getInboxThread, type ReadState } from "./thread";
import { selectInbox, selectSelectedConversation } from "./views";

const c1 = "c1" as ConversationId;

/**
 * The listeners are attached before the start, so nothing emitted from then on is missed.
 */
function open(conversations = [input()], isViewing = true) {
  const actor = createActor(inboxMachine, { input: { viewer, conversations, isViewing } });
  const reads: ReadState[] = [];
  const requests: SendRequest[] = [];
  actor.on("conversation.readChanged", ({ read }) => reads.push(read));
  actor.on("message.sendRequested", (request) => requests.push(request));
  actor.start();
  return {
    actor,
    reads,
    requests,
    // The event's own fields come last, so a test can set another conversation or time; otherwise
    // it is c1 at 100.
    send: (event: object) => actor.send({ conversationId: c1, at: 100, ...event } as InboxEvent),
    thread: (id = c1) => getInboxThread(actor.getSnapshot().context, id)!,
  };
}

const arrives = (index: number) => ({
  type: "conversation.event",
  event: { type: "message.synced", at: index, message: message(`m${index}`, { index }) },
});
const select = (conversationId: string | null) => ({ type: "conversation.select", conversationId });
const write = (body: string) => ({ type: "draft.change", draft: { body, attachments: [] } });

describe("the inbox", () => {
  // The clock stands at 100, so later read states get their time by counting on: 101, 102, 103.
  // Even the read at 5 gets 103, as the time of a read state must not go back. A second unread or
  // read changes nothing and emits nothing.
  it("counts as read what is looked at, and nothing else", () => {
    const { reads, send, thread } = open([input("c1", { messages: [message("m0")] })], false);
    send(select("c1"));
    send(arrives(1));
    expect(reads).toEqual([]);
    send({ type: "inbox.viewing", isViewing: true });
    send(arrives(2));
    expect(reads.map(({ throughIndex, updatedAt }) => [throughIndex, updatedAt])).toEqual([
      [1, 100],
      [2, 101],
    ]);
    send({ type: "conversation.unread" });
    send({ type: "conversation.unread" });
    send(arrives(3));
    expect(thread().read).toEqual({ markedUnread: true, throughIndex: 2, updatedAt: 102 });
    send({ type: "conversation.read", at: 5 });
    send({ type: "conversation.read" });
    expect(reads.slice(2)).toEqual([
      { markedUnread: true, throughIndex: 2, updatedAt: 102 },
      { markedUnread: false, throughIndex: 3, updatedAt: 103 },
    ]);
  });

  it.each<[remote: ReadState, merged: ReadState]>([
    [
      { markedUnread: false, throughIndex: 3, updatedAt: 50 },
      { markedUnread: false, throughIndex: 5, updatedAt: 50 },
    ],
    [
      { markedUnread: false, throughIndex: 9, updatedAt: 40 },
      { markedUnread: true, throughIndex: 9, updatedAt: 50 },
    ],
    [
      { markedUnread: false, throughIndex: 3, updatedAt: 60 },
      { markedUnread: false, throughIndex: 5, updatedAt: 60 },
    ],
  ])("joins what another window read: %j", (read, merged) => {
    // Here the state is unread, through 5, at 50. At an equal time it stays unread only if both
    // say so; the older state of 40 still brings its index 9; the later one of 60 decides the
    // flag, but the index stays 5.
    const { send, thread, reads } = open([
      input("c1", { read: { markedUnread: true, throughIndex: 5, updatedAt: 50 } }),
    ]);
    send({ type: "conversation.read.synced", read, viewer: { ...viewer, membershipId: "caleb" } });
    expect(thread().read.updatedAt).toBe(50);
    send({ type: "conversation.read.synced", read, viewer });
    expect(thread().read).toEqual(merged);
    // A read state that came in by sync is not emitted again.
    expect(reads).toEqual([]);
  });

  it("sends a draft once and keeps what can't be sent", () => {
    const { requests, send, thread } = open();
    const sent = { type: "draft.send", clientMessageId: "a" };
    send(write("  "));
    send(sent);
    expect(thread().draft.body).toBe("  ");
    send(write("Hello"));
    send(sent);
    expect(thread().draft.body).toBe("");
    expect(requests.map((request) => [request.conversationId, request.message.body])).toEqual([["c1", "Hello"]]);
    expect(thread().context.outbox).toHaveLength(1);
    send(write("Hello again"));
    // The id "a" has been used, so the send is refused and the draft stays where it is.
    send(sent);
    expect(thread().draft.body).toBe("Hello again");
    const stored = { type: "draft.synced", draft: { body: "older", attachments: [] } };
    // A time of 0 is not later than the one held from the start, so the stored draft is dropped; 1
    // is later and replaces what was typed.
    send({ ...stored, updatedAt: 0 });
    expect(thread().draft.body).toBe("Hello again");
    send({ ...stored, updatedAt: 1 });
    expect(thread().draft.body).toBe("older");
  });

  it("names each child anew and leaves those of removed conversations unheard", () => {
    const { actor, requests, send, thread } = open([input("c0"), input(), input("c2")]);
    const old = thread().actor;
    // Children are numbered from 0 in the order given, so c1 is 1, and the first one added later
    // is 3.
    expect(old.id).toBe("conversation-1");
    send({ type: "conversation.add", conversation: input() });
    expect(thread().actor).toBe(old);
    send(select("c1"));
    send(select("elsewhere"));
    expect(actor.getSnapshot().context.selectedId).toBe("c1");
    send({ type: "conversation.remove" });
    expect(actor.getSnapshot().context.selectedId).toBeNull();
    send({ type: "conversation.add", conversation: input() });
    expect(thread().actor.id).toBe("conversation-3");
    // Comes under the name of the child that was removed, so it is not passed on although c1
    // exists again.
    send({ type: "inbox.sendRequested", actorId: old.id, request: { conversationId: "c1" } });
    expect(requests).toEqual([]);
  });

  it("refuses a conversation given twice", () => {
    const errors: unknown[] = [];
    const actor = createActor(inboxMachine, { input: { viewer, conversations: [input(), input()] } });
    // The error comes out at the start, so the observer has to be there before.
    actor.subscribe({ error: (error) => errors.push(error) });
    actor.start();
    expect(errors).toEqual([new Error("Duplicate conversation: c1")]);
  });

  it("leaves the bubbles as they are while one types", () => {
    const { actor, send } = open([input("c1", { messages: [message("m0")] })]);
    send(select("c1"));
    const before = selectSelectedConversation(actor.getSnapshot())!;
    send(write("H"));
    const after = selectSelectedConversation(actor.getSnapshot())!;
    expect(after.draft.body).toBe("H");
    expect(after.messages).toBe(before.messages);
  });
});

/**
 * Two windows of one member over a line that loses, repeats and delays. The store takes each message once, as the backend
 * does, and sends what it holds whenever it likes, also older states.
 */
it.each([1, 2, 3, 4, 5, 6])("ends each message once, whatever the line does (%i)", (seed) => {
  const { below, chance, pick } = dice(seed);
  const stored = new Map<string, Message>();
  // Each state the store has been in, from empty on; showing one at random gives a window old
  // news.
  const states: Message[][] = [[]];
  const late: (() => void)[] = [];
  const windows = [open(), open()];
  let at = 100;
  let written = 0;

  const store = ({ message: { clientMessageId, participantId, body, attempt } }: SendRequest) => {
    const known = stored.get(clientMessageId);
    // A repeated send finds its first message and changes nothing, so one id takes up one index
    // however many tries it needs.
    const index = known?.index ?? stored.size;
    const next = known ?? message(`m${index}`, { index, clientMessageId, participantId, body, attempt, updatedAt: at });
    stored.set(clientMessageId, next);
    states.push([...stored.values()]);
    return next;
  };
  const tell = (window: (typeof windows)[number], event: object) => window.send({ type: "conversation.event", event });
  for (const window of windows) {
    window.actor.on("message.sendRequested", (request) => {
      const { clientMessageId, attempt } = request.message;
      // Three ends are possible: not stored and rejected (0.3), stored and accepted (0.7 × 0.7 =
      // 0.49), stored but reported as rejected (0.7 × 0.3 = 0.21).
      const isStored = chance(0.7);
      const result = isStored ? store(request) : null;
      const answer =
        result && chance(0.7)
          ? { type: "message.accepted", message: result }
          : { type: "message.rejected", error: "Undelivered" };
      const answerNow = () => tell(window, { ...answer, at, clientMessageId, attempt });
      late.push(answerNow);
      if (chance(0.3)) late.push(answerNow);
    });
  }
  const show = (window: (typeof windows)[number], messages: Message[]) =>
    tell(window, { type: "messages.synced", at, messages: structuredClone(messages) });

  for (; at < 500; at += 1) {
    const window = pick(windows);
    const failed = window.thread().context.outbox.filter(({ status }) => status === "failed");
    const step = below(4);
    if (step === 0) {
      written += 1;
      window.send(write(`text ${written}`));
      window.send({ type: "draft.send", clientMessageId: `s${written}`, at });
    } else if (step === 1 && late.length > 0) late.splice(below(late.length), 1)[0]!();
    else if (step === 2 && failed.length > 0) {
      tell(window, { type: "message.retry", at, clientMessageId: pick(failed).clientMessageId });
    } else show(window, pick(states));
  }
  // A try goes unaccepted with a chance of 0.51, so 40 rounds leave next to nothing in the outbox.
  // A retry of a message that is still being sent is refused.
  for (let round = 0; round < 40; round += 1) {
    for (const answer of late.splice(0)) answer();
    for (const window of windows) {
      for (const { clientMessageId } of window.thread().context.outbox)
        tell(window, { type: "message.retry", at, clientMessageId });
    }
  }
  for (const window of windows) {
    show(window, [...stored.values()]);
    const { outbox, messages } = window.thread().context;
    expect(outbox).toEqual([]);
    expect(messages).toHaveLength(written);
    expect(new Set(messages.map(({ body }) => body)).size).toBe(written);
  }
  expect(selectInbox(windows[0]!.actor.getSnapshot()).unreadMessageCount).toBe(0);
});
