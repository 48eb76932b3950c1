/*
 * Checks the conversation machine in two ways. Written cases send single events or short runs and
 * look at the state, the outbox and the send requests, or demand that old news leaves the context
 * object untouched. The seeded cases feed random events to the machine and to Plain, a second
 * telling of the same rules, and compare viewOf of the context with Plain's view after each one. A
 * rule that changes in the machine has to change in Plain too, or these runs drift apart once an
 * event touches it.
 */
import { dice, type Dice } from "@velto/utils/testing/dice";
import { describe, expect, it } from "vitest";
import { createActor } from "xstate";
import {
  type ConversationContext,
  type ConversationEvent,
  createContext,
  type DeliveryReceipt,
  type OutgoingMessage,
} from "./conversation";
import { conversationMachine } from "./conversation-machine";
import { isReactionValue } from "./reactions";
import type { ConversationState, Message, MessageReaction } from "./records";
import { input, message, person } from "./testing.support";

/**
 * The state is put into the conversation that the machine begins with, so it gets there by its own
 * start and not by events. The listener is attached before the start, and send fills in 10 as the
 * time where an event brings none.
 */
const start = (state: ConversationState, fields: object = {}) => {
  const { conversation, ...rest } = input();
  const actor = createActor(conversationMachine, {
    input: { ...rest, ...fields, conversation: { ...conversation, state } },
  });
  const requests: string[] = [];
  actor.on("message.sendRequested", ({ message: { clientMessageId, attempt } }) =>
    requests.push(`${clientMessageId} ${attempt}`),
  );
  actor.start();
  return { actor, requests, send: (event: object) => actor.send({ at: 10, ...event } as ConversationEvent) };
};

const sent = { type: "message.send", clientMessageId: "a", senderId: "nora", body: "Hello" };
const rejected = { type: "message.rejected", clientMessageId: "a", attempt: 1, error: "Undelivered" };
/**
 * Time 5 is newer than the snapshot that the tests begin with. The case with 0 is older, so its
 * "closed" is ignored.
 */
const synced = (state: ConversationState, updatedAt = 5) => ({
  type: "conversation.synced",
  conversation: { ...input().conversation, state, updatedAt },
});

describe("a conversation", () => {
  // The pairs that stay where they are matter as much as the moves: "initializing" takes neither a
  // send nor a new message, and "closed" isn't opened again even by a newer snapshot.
  it.each<[from: ConversationState, event: object, to: ConversationState]>([
    ["initializing", { type: "conversation.activate" }, "active"],
    ["initializing", { type: "conversation.close" }, "closed"],
    ["initializing", sent, "initializing"],
    ["initializing", { type: "message.received", message: message("m") }, "initializing"],
    ["active", { type: "conversation.deactivate" }, "inactive"],
    ["active", { type: "conversation.close" }, "closed"],
    ["inactive", { type: "conversation.activate" }, "active"],
    ["inactive", { type: "conversation.close" }, "closed"],
    ["inactive", sent, "active"],
    ["inactive", { type: "message.received", message: message("m") }, "active"],
    ["closed", { type: "conversation.activate" }, "closed"],
    ["closed", sent, "closed"],
    ["closed", { type: "message.received", message: message("m") }, "closed"],
    ["active", synced("initializing"), "initializing"],
    ["initializing", synced("inactive"), "inactive"],
    ["active", synced("closed"), "closed"],
    ["closed", synced("active"), "closed"],
    ["active", synced("closed", 0), "active"],
  ])("that is %s takes %j and is %s", (from, event, to) => {
    const { actor, send } = start(from);
    send(event);
    expect(actor.getSnapshot().value).toBe(to);
    // The machine's own state and the one in the context are set by separate steps. A transition
    // that changes just one of them fails here.
    expect(actor.getSnapshot().context.conversation.state).toBe(to);
  });

  it("keeps a failed message until it is sent again, dismissed or found stored", () => {
    const { actor, requests, send } = start("inactive");
    const outbox = () => actor.getSnapshot().context.outbox.map(({ status, attempt }) => `${status} ${attempt}`);
    // Of these four events only the second has an effect: the first has a blank body, the third
    // repeats an id in use, and the last retries what hasn't failed.
    send({ ...sent, body: "  " });
    send(sent);
    send(sent);
    send({ type: "message.retry", clientMessageId: "a" });
    expect(outbox()).toEqual(["sending 1"]);
    send(rejected);
    // The retry wakes the inactive conversation and starts attempt 2. The rejection after it still
    // names attempt 1, so it is too late to fail the entry.
    send({ type: "conversation.deactivate" });
    send({ type: "message.retry", clientMessageId: "a" });
    send(rejected);
    expect(outbox()).toEqual(["sending 2"]);
    expect(actor.getSnapshot().value).toBe("active");
    const stored = message("m", { participantId: "nora" as never, clientMessageId: "a", attempt: 2 });
    const accepted = { type: "message.accepted", clientMessageId: "a", attempt: 2 };
    // Id and attempt fit, but the stored message has another participant than the send, so it
    // doesn't count as its result.
    send({ ...accepted, message: { ...stored, participantId: "camila" } });
    expect(outbox()).toEqual(["sending 2"]);
    send({ ...accepted, message: stored });
    // The entry has left the outbox, yet its id stays used: this send neither brings it back nor
    // adds a request to the two.
    send(sent);
    expect(outbox()).toEqual([]);
    expect(requests).toEqual(["a 1", "a 2"]);

    send({ ...sent, clientMessageId: "b" });
    send({ ...rejected, clientMessageId: "b" });
    send({ type: "message.dismiss", clientMessageId: "b" });
    send({ ...sent, clientMessageId: "c" });
    send({ ...rejected, clientMessageId: "c" });
    // A stored copy settles a failed entry whatever the attempt: the entry is at 1 here and the
    // copy at 2.
    send({ type: "message.synced", message: { ...stored, id: "n", clientMessageId: "c" } });
    expect(outbox()).toEqual([]);
    expect([...actor.getSnapshot().context.acceptedSends]).toEqual([
      ["a", "m"],
      ["c", "n"],
    ]);
  });

  it("refuses to begin with what belongs to another one", () => {
    const other = message("m", { conversationId: "c2" as never });
    expect(() => createContext({ ...input(), messages: [other] })).toThrow(
      "A message belongs to a different conversation.",
    );
    expect(() => createContext({ ...input(), participants: [person("x", "c2")] })).toThrow(
      "A participant belongs to a different conversation.",
    );
  });

  it("stays the very same when it learns nothing new", () => {
    const messages = Array.from({ length: 20 }, (_, index) =>
      message(`m${index}`, {
        index,
        reactions: [{ partIndex: 0, participantId: "camila" as never, reaction: "like", updatedAt: 3 }],
      }),
    );
    const { actor, send } = start("active", { messages });
    const { context } = actor.getSnapshot();
    // The clones have equal content in new objects, so the machine must compare values to see that
    // nothing is new. The check at the end wants the very same context object, not an equal one.
    send({ type: "messages.synced", messages: structuredClone(messages) });
    send({ type: "message.synced", message: structuredClone(messages[3]) });
    send({ ...synced("active", 1), participants: structuredClone(input().participants) });
    expect(actor.getSnapshot().context).toBe(context);
  });
});

/** The same rules written down plainly: every step builds the whole list anew. */
class Plain {
  /**
   * The values that view shows have to begin as they do in the machine after start("active"), or
   * the first comparison could already fail.
   */
  state: ConversationState = "active";
  updatedAt = 1;
  /**
   * Kept apart from updatedAt, which messages move as well. With snapshotAt 20 and a message at
   * 30, a snapshot from 25 is still news: its state is taken, while updatedAt stays 30.
   */
  snapshotAt = 1;
  messages: Message[] = [];
  outbox: OutgoingMessage[] = [];
  /**
   * Ids stay here after settle has removed their entries, so an accepted or dismissed id can't be
   * sent a second time.
   */
  used: string[] = [];
  /**
   * Delivery news that came before its message, by message id. It waits until receive takes in
   * that message.
   */
  receipts = new Map<string, DeliveryReceipt>();
  readonly people = ["nora", "camila"];

  private static readonly forward = { send: 1, delivered: 2, read: 3, failed: 3, undelivered: 3 };

  /**
   * The ranks alone would let "delivered" (2) become "failed" (3), so that case is decided first:
   * after "delivered" only "read" follows. The three statuses of rank 3 are final, as none of them
   * outranks another.
   */
  private static advances(from: Message["deliveryStatus"], to: Message["deliveryStatus"]) {
    if (from === "delivered") return to === "read";
    return Plain.forward[to] > Plain.forward[from];
  }

  /**
   * Keeps one reaction for each part and person, the latest by time. On equal times the earlier
   * list wins, which is why receive passes the known reactions first. A newer one takes the place
   * of the old, so the order stays.
   */
  private merge(lists: (MessageReaction[] | undefined)[]) {
    if (lists.every((list) => !list)) return undefined;
    const merged: MessageReaction[] = [];
    for (const next of lists.flatMap((list) => list ?? [])) {
      const place = merged.findIndex(
        (one) => one.partIndex === next.partIndex && one.participantId === next.participantId,
      );
      if (place < 0) merged.push(next);
      else if (next.updatedAt > merged[place]!.updatedAt) merged[place] = next;
    }
    return merged;
  }

  receive(incoming: Message) {
    const receipt = this.receipts.get(incoming.id);
    // The receipt is used up even when it is too old or would turn the status back. Otherwise it
    // would stay in the view after its message has come.
    this.receipts.delete(incoming.id);
    let next = incoming;
    if (receipt && receipt.at >= next.updatedAt && Plain.advances(next.deliveryStatus, receipt.deliveryStatus)) {
      next = { ...next, deliveryStatus: receipt.deliveryStatus, updatedAt: receipt.at };
    }
    // This comes before the choice between old and new, so a copy that loses below still counts
    // for the time of the conversation. Its reactions are merged in either case, too.
    this.updatedAt = Math.max(this.updatedAt, next.updatedAt);
    const known = this.messages.find(({ id }) => id === next.id);
    const reactions = this.merge([known?.reactions, next.reactions]);
    const [before, now] = [known?.attempt ?? 1, next.attempt ?? 1];
    // A higher attempt wins whatever its time, and a missing attempt counts as 1. Within one
    // attempt the older copy loses, and on equal times the incoming one is taken.
    if (known && (now < before || (now === before && next.updatedAt < known.updatedAt))) next = known;
    else if (known && now === before && next.deliveryStatus !== known.deliveryStatus) {
      // A newer copy of the same attempt may still bring an older status: "send" at 40 over
      // "delivered" at 30 keeps "delivered" and takes the rest. A new attempt skips this, so
      // "failed" can become "send" again.
      if (!Plain.advances(known.deliveryStatus, next.deliveryStatus)) {
        next = { ...next, deliveryStatus: known.deliveryStatus };
      }
    }
    const others = this.messages.filter(({ id }) => id !== next.id);
    this.messages = [...others, { ...next, reactions }].toSorted((a, b) => a.index - b.index || (a.id < b.id ? -1 : 1));
  }

  private settle(clientMessageId: string) {
    this.outbox = this.outbox.filter((entry) => entry.clientMessageId !== clientMessageId);
  }

  take(event: ConversationEvent) {
    const entry =
      "clientMessageId" in event && this.outbox.find((one) => one.clientMessageId === event.clientMessageId);
    const mayWrite = this.state === "active" || this.state === "inactive";
    // Only waking from "inactive" moves the time; an active conversation keeps its own. Callers
    // check mayWrite first, so this can't open a closed conversation.
    const wake = (at: number) => {
      if (this.state === "inactive") this.updatedAt = Math.max(this.updatedAt, at);
      this.state = "active";
    };
    switch (event.type) {
      case "message.send": {
        if (!mayWrite || !event.body?.trim() || this.used.includes(event.clientMessageId)) return;
        wake(event.at);
        this.used.push(event.clientMessageId);
        this.outbox.push({
          clientMessageId: event.clientMessageId,
          participantId: event.senderId,
          body: event.body,
          attachments: [],
          createdAt: event.at,
          updatedAt: event.at,
          attempt: 1,
          status: "sending",
          error: null,
        });
        return;
      }
      case "message.retry":
        if (!mayWrite || !entry || entry.status !== "failed") return;
        wake(event.at);
        // Raising the attempt is what makes late results harmless: after a retry from 1 to 2, an
        // answer to attempt 1 no longer fits the entry.
        Object.assign(entry, { status: "sending", attempt: entry.attempt + 1, updatedAt: event.at, error: null });
        return;
      case "message.dismiss":
        if (entry && entry.status === "failed") this.settle(event.clientMessageId);
        return;
      case "message.rejected":
        if (!entry || entry.status !== "sending" || entry.attempt !== event.attempt) return;
        Object.assign(entry, { status: "failed", updatedAt: event.at, error: event.error });
        return;
      case "message.accepted":
        // A result that doesn't fit the attempt under way is dropped whole, so its message isn't
        // taken in either.
        if (!entry || entry.status !== "sending" || entry.attempt !== event.attempt) return;
        this.receive(event.message);
        this.settle(event.clientMessageId);
        return;
      case "message.received": {
        // Asked before receive, which adds the message and would make it known. A known message is
        // updated even in a closed conversation, but just a new one needs mayWrite and wakes.
        const isKnown = this.messages.some(({ id }) => id === event.message.id);
        if (!isKnown && !mayWrite) return;
        this.receive(event.message);
        if (!isKnown) wake(event.at);
        return;
      }
      case "message.synced":
      case "messages.synced":
        for (const one of event.type === "messages.synced" ? event.messages : [event.message]) {
          this.receive(one);
          // Only Nora's own messages settle an entry, and they do so whatever its status or
          // attempt, since a stored message shows that the send arrived.
          if (one.clientMessageId && one.participantId === "nora") this.settle(one.clientMessageId);
        }
        return;
      case "message.delivery": {
        const known = this.messages.find(({ id }) => id === event.messageId);
        const waiting = this.receipts.get(event.messageId);
        const { at, deliveryStatus } = event;
        if (known) {
          // The same time is allowed, an earlier one isn't. Receipts for known messages then go
          // through receive, which also moves the time of the conversation.
          if (at < known.updatedAt || !Plain.advances(known.deliveryStatus, deliveryStatus)) return;
          this.receive({ ...known, deliveryStatus, updatedAt: at });
        } else if (
          !waiting ||
          (waiting.at <= at &&
            (waiting.deliveryStatus === deliveryStatus || Plain.advances(waiting.deliveryStatus, deliveryStatus)))
        ) {
          // A waiting receipt gives way only to one that isn't earlier and has the same status or
          // a further one. "delivered" at 30 yields to "read" at 31, but not to "send" at 31.
          this.receipts.set(event.messageId, { deliveryStatus, at });
        }
        return;
      }
      case "message.reaction": {
        const known = this.messages.find(({ id }) => id === event.messageId);
        // A leading "-" takes a reaction back: "-like" gives the value "like" and counts as a
        // removal.
        const value = event.reaction.replace(/^-/, "");
        if (!known || !isReactionValue(value)) return;
        const before = known.reactions?.find((one) => one.participantId === event.participantId);
        const isRemoval = event.reaction !== value;
        // Old news is ignored, and so is taking back what doesn't stand: "-like" leaves a "love"
        // as it is.
        if (before && (before.updatedAt >= event.at || (isRemoval && before.reaction !== value))) return;
        // A removal is kept as null with its time, even where there was no reaction. After "-like"
        // at 30, a "like" from 28 that arrives late is therefore refused. Unlike in merge, the
        // changed reaction moves to the end.
        known.reactions = [
          ...(known.reactions ?? []).filter((one) => one !== before),
          { partIndex: 0, participantId: event.participantId, reaction: isRemoval ? null : value, updatedAt: event.at },
        ];
        return;
      }
      case "conversation.synced":
        if (event.conversation.updatedAt < this.snapshotAt) return;
        // Refused before snapshotAt moves, so a closed conversation ignores such a snapshot
        // entirely.
        if (this.state === "closed" && event.conversation.state !== "closed") return;
        this.snapshotAt = event.conversation.updatedAt;
        this.updatedAt = Math.max(this.updatedAt, this.snapshotAt);
        this.state = event.conversation.state;
        return;
      default:
        // An event added to anyEvent without a rule here stops the run instead of passing
        // unnoticed.
        throw new Error(`No plain rule for ${event.type}.`);
    }
  }

  get view() {
    const { state, updatedAt, messages, outbox, receipts } = this;
    return { state, updatedAt, messages, outbox, receipts: [...receipts] };
  }
}

/**
 * Has the same shape as the view of Plain. Used ids and snapshotAt aren't compared; a difference
 * there shows once a later event depends on it.
 */
const viewOf = ({ conversation, messages, outbox, receipts }: ConversationContext) => ({
  state: conversation.state,
  updatedAt: conversation.updatedAt,
  messages,
  outbox,
  receipts: [...receipts],
});

const STATUSES = ["send", "delivered", "read", "failed", "undelivered"] as const;

/**
 * Few ids and times that reach back make copies of one message meet out of order. The index comes
 * from the id, so a message keeps its place, and even ones are Nora's.
 */
function anyMessage({ below, chance, pick }: Dice, at: number): Message {
  const index = below(8);
  const isOwn = index % 2 === 0;
  return message(`m${index}`, {
    index,
    updatedAt: at - below(12),
    deliveryStatus: pick(STATUSES),
    attempt: chance(0.2) ? 2 : undefined,
    participantId: (isOwn ? "nora" : "camila") as never,
    clientMessageId: isOwn ? `s${below(6)}` : undefined,
    ...(chance(0.4) && {
      reactions: [
        {
          partIndex: 0,
          participantId: pick(["nora", "camila"]) as never,
          reaction: pick(["like", null]),
          updatedAt: at - below(9),
        },
      ],
    }),
  });
}

function anyEvent(random: Dice, at: number): ConversationEvent {
  const { below, pick } = random;
  const clientMessageId = `s${below(6)}`;
  const attempt = 1 + below(3);
  const one = anyMessage(random, at);
  // Since "closed" is final, it can come only in the last 39 of the 400 steps. Earlier it would
  // cut short what the run tries out.
  const states = ["active", "active", "inactive", "initializing", at > 380 ? "closed" : "active"] as const;
  // The list holds functions so that only the chosen event draws further numbers from the dice.
  // Other states are reached through snapshots alone, as no event here activates, deactivates or
  // closes.
  return pick<() => ConversationEvent>([
    () => ({ type: "message.send", at, clientMessageId, senderId: "nora" as never, body: pick(["Hello", " "]) }),
    () => ({ type: "message.retry", at, clientMessageId }),
    () => ({ type: "message.dismiss", at, clientMessageId }),
    () => ({ type: "message.rejected", at, clientMessageId, attempt, error: "Undelivered" }),
    () => ({
      type: "message.accepted",
      at,
      clientMessageId,
      attempt,
      message: { ...one, participantId: "nora" as never },
    }),
    () => ({ type: "message.received", at, message: one }),
    () => ({ type: "message.synced", at, message: one }),
    () => ({ type: "messages.synced", at, messages: Array.from({ length: 5 }, () => anyMessage(random, at)) }),
    () => ({
      type: "message.delivery",
      at,
      conversationId: one.conversationId,
      messageId: one.id,
      deliveryStatus: pick(STATUSES),
    }),
    () => ({
      type: "message.reaction",
      at: at - below(9),
      messageId: one.id,
      participantId: pick(["nora", "camila"]) as never,
      reaction: pick(["like", "-like", "love", "wow"]),
    }),
    () => ({
      type: "conversation.synced",
      at,
      conversation: { ...input().conversation, state: pick(states), updatedAt: at - below(20) },
    }),
  ])();
}

it.each([1, 2, 3, 4, 5, 6, 7, 8])(
  "comes to what the plain rules say, whatever arrives in whatever order (%i)",
  (seed) => {
    const random = dice(seed);
    const { actor, send } = start("active");
    const plain = new Plain();
    for (let at = 20; at < 420; at += 1) {
      const event = anyEvent(random, at);
      // A copy gives each side its own objects, so a change made by one can't show up in the
      // other.
      plain.take(structuredClone(event));
      send(event);
      // The event stands on both sides so that a failure also prints what led to it.
      expect({ event, ...viewOf(actor.getSnapshot().context) }).toEqual({ event, ...plain.view });
    }
  },
);
