// What is known of one conversation, and what each event makes of it. A rule that changes nothing gives back the very same
// object: the inbox takes the whole conversation in again at every change of focus.
import { LOCALE } from "@velto/utils/locale";
import { keepSame, sameValue } from "@velto/utils/same-value";
import { isReactionValue, readReactionCommand } from "./reactions";
import type {
  Conversation,
  ConversationId,
  ConversationState,
  Message,
  MessageDeliveryStatus,
  MessageId,
  MessageMedia,
  MessageReaction,
  Participant,
  ParticipantId,
} from "./records";

/**
 * One entry of the outbox. It stays there only while it is being sent or has failed: once the
 * backend's message is taken in, acceptMessage or syncMessages drops it, so there is no status for
 * success.
 */
export interface OutgoingMessage {
  clientMessageId: string;
  participantId: ParticipantId;
  body?: string;
  attachments: MessageMedia[];
  createdAt: number;
  updatedAt: number;
  /** 1 for the first try. */
  attempt: number;
  status: "sending" | "failed";
  error: string | null;
}

export interface DeliveryReceipt {
  deliveryStatus: MessageDeliveryStatus;
  at: number;
}

/**
 * A changed context shares the fields that a rule leaves alone with the one before it, so nothing
 * in here may be changed in place.
 */
export interface ConversationContext {
  /**
   * From the client's id of a message to the id of the stored one. An entry is added when the send
   * is accepted or when a sync shows that the message was stored.
   */
  acceptedSends: ReadonlyMap<string, MessageId>;
  conversation: Conversation;
  /** When the backend changed the latest record taken in. */
  conversationSnapshotAt: number;
  /** By `index`, each once. */
  messages: readonly Message[];
  /** What is being sent or has failed, in the order in which it was written. */
  outbox: readonly OutgoingMessage[];
  participants: readonly Participant[];
  /** Receipts that came before their messages. */
  receipts: ReadonlyMap<MessageId, DeliveryReceipt>;
  usedClientMessageIds: readonly string[];
}

export interface ConversationStart {
  conversation: Conversation;
  participants?: readonly Participant[];
  messages?: readonly Message[];
}

type At = { at: number };
/** One event for each of these names, all with the same fields. */
export type Alike<Type extends string, Fields> = Type extends string ? { type: Type } & Fields : never;

export type ConversationEvent = At &
  (
    | { type: "conversation.synced"; conversation: Conversation; participants?: readonly Participant[] }
    | Alike<"conversation.activate" | "conversation.deactivate" | "conversation.close", object>
    | { type: "participant.add"; participant: Participant }
    | { type: "participant.remove"; participantId: ParticipantId }
    | {
        type: "message.send";
        clientMessageId: string;
        senderId: ParticipantId;
        body?: string;
        attachments?: readonly MessageMedia[];
      }
    | Alike<"message.retry" | "message.dismiss", { clientMessageId: string }>
    | { type: "message.accepted"; clientMessageId: string; attempt: number; message: Message }
    | { type: "message.rejected"; clientMessageId: string; attempt: number; error: string }
    | Alike<"message.received" | "message.synced", { message: Message }>
    /** Many at once, as if one came after the other. */
    | { type: "messages.synced"; messages: readonly Message[] }
    | {
        type: "message.delivery";
        conversationId: ConversationId;
        messageId: MessageId;
        deliveryStatus: MessageDeliveryStatus;
      }
    | {
        type: "message.reaction";
        messageId: MessageId;
        participantId: ParticipantId;
        reaction: string;
        partIndex?: number;
      }
  );

export type EventOf<Type extends ConversationEvent["type"]> = ConversationEvent & { type: Type };

export interface SendRequest {
  type: "message.sendRequested";
  conversationId: ConversationId;
  message: OutgoingMessage;
}

/** The statuses that may follow a delivery status; it never goes back. */
export const deliveryTransitions: Record<MessageDeliveryStatus, readonly MessageDeliveryStatus[]> = {
  send: ["delivered", "read", "failed", "undelivered"],
  delivered: ["read"],
  read: [],
  failed: [],
  undelivered: [],
};

export const canAdvanceDelivery = (from: MessageDeliveryStatus, to: MessageDeliveryStatus): boolean =>
  from === to || deliveryTransitions[from].includes(to);

/** Each participant and part has one reaction, the latest. */
export function mergeMessageReactions(
  known: readonly MessageReaction[],
  incoming: readonly MessageReaction[],
): MessageReaction[] {
  const holders = new Map<string, MessageReaction>();
  for (const reaction of [...known, ...incoming]) {
    // The number comes first and holds no space, so part 1 with "2x" gives "1 2x" and can't be
    // mistaken for part 12 with "x", which gives "12 x".
    const key = `${reaction.partIndex} ${reaction.participantId}`;
    const holder = holders.get(key);
    // On equal times the reaction seen first stays, and the known ones go first.
    if (!holder || reaction.updatedAt > holder.updatedAt) holders.set(key, reaction);
  }
  return [...holders.values()];
}

const attemptOf = ({ attempt = 1 }: Message) => attempt;

/** A later attempt replaces everything. Within one, what is older brings only its reactions and no status goes back. */
function mergeMessage(known: Message, incoming: Message): Message {
  if (sameValue(known, incoming)) return known;
  const reactions =
    known.reactions || incoming.reactions
      ? mergeMessageReactions(known.reactions ?? [], incoming.reactions ?? [])
      : undefined;
  const newer = attemptOf(incoming) - attemptOf(known);
  const isStale = newer < 0 || (newer === 0 && incoming.updatedAt < known.updatedAt);
  // The content comes whole from one side. The reactions are left out of it because they were
  // joined from both sides above.
  const { reactions: _, ...content } = isStale ? known : incoming;
  const merged: Message = reactions ? { ...content, reactions } : content;
  // With "read" known at 10 and "delivered" incoming at 12 in the same attempt, the content of 12
  // is taken but the status stays "read". A later attempt is exempt, since a message that failed
  // may start again at "send".
  if (newer <= 0 && !canAdvanceDelivery(known.deliveryStatus, merged.deliveryStatus)) {
    merged.deliveryStatus = known.deliveryStatus;
  }
  // upsertMessages tells by identity whether anything changed, so a merge that ends up equal has
  // to come back as known itself.
  return keepSame(known, merged);
}

const { compare: compareText } = new Intl.Collator(LOCALE);
const byIndex = (a: Message, b: Message) => a.index - b.index || compareText(a.id, b.id);

/** Up to this many messages are looked up from the end of the list, which is faster than an index of all. */
const FEW = 20;

/** The list with all these messages taken in, one after the other; the very same list when they change nothing. */
export function upsertMessages(list: readonly Message[], incoming: readonly Message[]): readonly Message[] {
  // From id to place in the list, built only for large batches. It stays right throughout the loop
  // because messages are replaced in place or appended, and sorting waits until the end.
  const places = incoming.length > FEW ? new Map(list.map(({ id }, place) => [id, place])) : null;
  // The copy is made at the first real change; while this is null, the given list is still the
  // result.
  let next: Message[] | null = null;
  // Looks in the copy once there is one, so a message that occurs twice in a batch finds its own
  // first occurrence and is merged with it.
  const find = (id: MessageId) =>
    places ? (places.get(id) ?? -1) : (next ?? list).findLastIndex((known) => known.id === id);
  let isSorted = true;
  for (const message of incoming) {
    const place = find(message.id);
    const known = (next ?? list)[place];
    const merged = known
      ? mergeMessage(known, message)
      : message.reactions
        ? { ...message, reactions: mergeMessageReactions([], message.reactions) }
        : message;
    if (merged === known) continue;
    next ??= [...list];
    const last = next.at(-1);
    // Once false, this stays false. A replaced message keeps the order only if its index is
    // unchanged, a new one only if it belongs after the last. With 0, 1 and 2 in the list, taking
    // in 4 and then 3 appends both; 3 fails against 4, and the list is sorted once at the end.
    if (known) isSorted &&= merged.index === known.index;
    else isSorted &&= !last || byIndex(last, merged) < 0;
    next[known ? place : next.length] = merged;
    if (!known) places?.set(merged.id, next.length - 1);
  }
  if (!next) return list;
  return isSorted ? next : next.sort(byIndex);
}

export const upsertMessage = (list: readonly Message[], message: Message): readonly Message[] =>
  upsertMessages(list, [message]);

export function applyReceipt(message: Message, receipt?: DeliveryReceipt): Message {
  if (!receipt || receipt.at < message.updatedAt) return message;
  // This looks up the transitions directly, so a repeated status leaves the message as it is, with
  // its old updatedAt. From "send" at 10, "read" at 12 gives "read" and 12; "delivered" at 15 then
  // changes nothing.
  if (!deliveryTransitions[message.deliveryStatus].includes(receipt.deliveryStatus)) return message;
  return { ...message, deliveryStatus: receipt.deliveryStatus, updatedAt: receipt.at };
}

type Received = Pick<ConversationContext, "conversation" | "messages" | "receipts">;

/** A receipt that waited for its message counts once. */
function takeReceipts(receipts: ConversationContext["receipts"], messages: readonly Message[]) {
  if (receipts.size === 0 || !messages.some(({ id }) => receipts.has(id))) return { receipts, messages };
  const left = new Map(receipts);
  const arrived = messages.map((message) => {
    const receipt = left.get(message.id);
    // Removed whether or not applyReceipt makes use of it; a second copy of the message in this
    // batch finds none.
    left.delete(message.id);
    return applyReceipt(message, receipt);
  });
  return { receipts: left, messages: arrived };
}

export function receiveMessages(context: Received, incoming: readonly Message[]): Received {
  const { receipts, messages } = takeReceipts(context.receipts, incoming);
  const latest = messages.reduce((at, { updatedAt }) => Math.max(at, updatedAt), 0);
  return {
    conversation: withTime(context.conversation, latest),
    messages: upsertMessages(context.messages, messages),
    receipts,
  };
}

export const receiveMessage = (context: Received, message: Message): Received => receiveMessages(context, [message]);

const withTime = (conversation: Conversation, at: number): Conversation =>
  at > conversation.updatedAt ? { ...conversation, updatedAt: at } : conversation;

/** The context with these fields; the very same object when none of them differs. */
function change(context: ConversationContext, fields: Partial<ConversationContext>): ConversationContext {
  // Compares by identity and not by content: a new array with equal entries counts as a change, so
  // callers pass the old one on where nothing differs.
  const isChanged = Object.entries(fields).some(
    ([name, value]) => context[name as keyof ConversationContext] !== value,
  );
  return isChanged ? { ...context, ...fields } : context;
}

export function createContext({
  conversation,
  participants = [],
  messages = [],
}: ConversationStart): ConversationContext {
  const isOther = ({ conversationId }: { conversationId: ConversationId }) => conversationId !== conversation.id;
  if (participants.some(isOther)) throw new Error("A participant belongs to a different conversation.");
  if (messages.some(isOther)) throw new Error("A message belongs to a different conversation.");
  // Messages go through upsertMessages, which sorts them and merges those with the same id. Of
  // participants with the same id the last record wins, at the place of the first. The snapshot
  // time starts at the record's own time and is kept apart from updatedAt, which messages move
  // forward.
  return {
    acceptedSends: new Map(),
    conversation: { ...conversation },
    conversationSnapshotAt: conversation.updatedAt,
    messages: upsertMessages([], messages),
    outbox: [],
    participants: [...new Map(participants.map((participant) => [participant.id, participant])).values()],
    receipts: new Map(),
    usedClientMessageIds: [],
  };
}

const hasText = (text = "") => text.trim() !== "";
const hasParticipant = ({ participants }: ConversationContext, id: ParticipantId) =>
  participants.some((participant) => participant.id === id);
const outgoing = ({ outbox }: ConversationContext, clientMessageId: string) =>
  outbox.find((message) => message.clientMessageId === clientMessageId);
const knows = ({ messages }: ConversationContext, id: MessageId) => messages.some((message) => message.id === id);
const isOwn = ({ conversation }: ConversationContext, { conversationId }: { conversationId: ConversationId }) =>
  conversationId === conversation.id;

type Test<Type extends ConversationEvent["type"]> = (context: ConversationContext, event: EventOf<Type>) => boolean;
type Rule<Type extends ConversationEvent["type"]> = (
  context: ConversationContext,
  event: EventOf<Type>,
) => ConversationContext;

export const canAddParticipant: Test<"participant.add"> = (context, { participant }) =>
  isOwn(context, participant) && !hasParticipant(context, participant.id);

export const canRemoveParticipant: Test<"participant.remove"> = (context, { participantId }) =>
  hasParticipant(context, participantId);

/**
 * An attachment can stand in for text, but the sender must be a participant and the client's id
 * must not have been used before, even by a message that was dismissed since.
 */
export const canSend: Test<"message.send"> = (context, { clientMessageId, senderId, body, attachments = [] }) =>
  hasText(clientMessageId) &&
  (hasText(body) || attachments.length > 0) &&
  hasParticipant(context, senderId) &&
  !context.usedClientMessageIds.includes(clientMessageId);

export const canRetry: Test<"message.retry"> = (context, { clientMessageId }) => {
  const message = outgoing(context, clientMessageId);
  return message?.status === "failed" && hasParticipant(context, message.participantId);
};

export const canDismiss: Test<"message.dismiss"> = (context, { clientMessageId }) =>
  outgoing(context, clientMessageId)?.status === "failed";

export const isCurrentResult: Test<"message.accepted" | "message.rejected"> = (context, event) => {
  const entry = outgoing(context, event.clientMessageId);
  // After a retry the entry waits for attempt 2, so a late answer to attempt 1 is passed over and
  // can't end the new try.
  if (entry?.status !== "sending" || entry.attempt !== event.attempt) return false;
  if (event.type === "message.rejected") return true;
  return isOwn(context, event.message) && event.message.participantId === entry.participantId;
};

/**
 * In other states no new message comes in, but one that is already here can still be brought up to
 * date.
 */
export const canReceive: Test<"message.received"> = (context, { message }) => {
  const { state } = context.conversation;
  return isOwn(context, message) && (state === "active" || state === "inactive" || knows(context, message.id));
};

export const isNewMessage: Test<"message.received"> = (context, { message }) =>
  isOwn(context, message) && !knows(context, message.id);

/**
 * The record is measured against conversationSnapshotAt, because messages move the conversation's
 * own updatedAt. After a record of 10 and a message of 20, a record of 15 is still news and is let
 * in. A closed conversation does not open again.
 */
export const canSyncConversation: Test<"conversation.synced"> = (context, { conversation, participants = [] }) =>
  conversation.id === context.conversation.id &&
  conversation.orgId === context.conversation.orgId &&
  conversation.updatedAt >= context.conversationSnapshotAt &&
  (context.conversation.state !== "closed" || conversation.state === "closed") &&
  participants.every((participant) => isOwn(context, participant));

export const canSyncMessage: Test<"message.synced"> = (context, { message }) => isOwn(context, message);

export const canSyncMessages: Test<"messages.synced"> = (context, { messages }) =>
  messages.some((message) => isOwn(context, message));

export const isConversationReceipt: Test<"message.delivery"> = isOwn;

/**
 * A missing part index means part 0; fractions, NaN and negative numbers are refused. Since the
 * message has to be known, applyReaction can look it up without a check.
 */
export const canApplyReaction: Test<"message.reaction"> = (context, event) => {
  const { partIndex = 0 } = event;
  return (
    Number.isInteger(partIndex) &&
    partIndex >= 0 &&
    isReactionValue(readReactionCommand(event.reaction).value) &&
    knows(context, event.messageId) &&
    hasParticipant(context, event.participantId)
  );
};

export const setState = (context: ConversationContext, state: ConversationState, at: number): ConversationContext =>
  change(context, { conversation: keepSame(context.conversation, { ...withTime(context.conversation, at), state }) });

export const addParticipant: Rule<"participant.add"> = (context, { participant }) =>
  change(context, { participants: [...context.participants, participant] });

/**
 * Filtering makes a new array even when nothing is removed, so canRemoveParticipant is what keeps
 * an unknown id from counting as a change.
 */
export const removeParticipant: Rule<"participant.remove"> = (context, { participantId }) =>
  change(context, { participants: context.participants.filter(({ id }) => id !== participantId) });

export const enqueueMessage: Rule<"message.send"> = (context, event) => {
  const { clientMessageId, senderId: participantId, body, attachments = [], at } = event;
  const message: OutgoingMessage = {
    clientMessageId,
    participantId,
    body,
    attachments: [...attachments],
    createdAt: at,
    updatedAt: at,
    attempt: 1,
    status: "sending",
    error: null,
  };
  return change(context, {
    outbox: [...context.outbox, message],
    usedClientMessageIds: [...context.usedClientMessageIds, clientMessageId],
  });
};

const changeOutgoing = (
  context: ConversationContext,
  clientMessageId: string,
  fields: (message: OutgoingMessage) => Partial<OutgoingMessage>,
) =>
  change(context, {
    outbox: context.outbox.map((message) =>
      message.clientMessageId === clientMessageId ? { ...message, ...fields(message) } : message,
    ),
  });

/**
 * The entry keeps its id, its place and its createdAt. The higher attempt is what makes answers to
 * the earlier try out of date for isCurrentResult.
 */
export const retryMessage: Rule<"message.retry"> = (context, { clientMessageId, at }) =>
  changeOutgoing(context, clientMessageId, ({ attempt }) => ({
    status: "sending",
    attempt: attempt + 1,
    updatedAt: at,
    error: null,
  }));

export const rejectMessage: Rule<"message.rejected"> = (context, { clientMessageId, at, error }) =>
  changeOutgoing(context, clientMessageId, () => ({ status: "failed", updatedAt: at, error }));

const withoutOutgoing = ({ outbox }: ConversationContext, clientMessageId: string) =>
  outbox.filter((message) => message.clientMessageId !== clientMessageId);

export const dismissMessage: Rule<"message.dismiss"> = (context, { clientMessageId }) =>
  change(context, { outbox: withoutOutgoing(context, clientMessageId) });

/**
 * The message enters the list and leaves the outbox in one step, so it is not seen in both or in
 * neither.
 */
export const acceptMessage: Rule<"message.accepted"> = (context, { clientMessageId, message }) =>
  change(context, {
    ...receiveMessage(context, message),
    acceptedSends: new Map(context.acceptedSends).set(clientMessageId, message.id),
    outbox: withoutOutgoing(context, clientMessageId),
  });

export const takeInMessage: Rule<"message.received"> = (context, { message }) =>
  change(context, receiveMessage(context, message));

/** A message that the backend has stored is no longer being sent, even if its answer got lost. */
export function syncMessages(context: ConversationContext, messages: readonly Message[]): ConversationContext {
  const own = messages.filter((message) => isOwn(context, message));
  const synced = change(context, receiveMessages(context, own));
  if (context.outbox.length === 0) return synced;
  const acceptedSends = new Map(context.acceptedSends);
  // A stored message settles the entry whether it is sending or has failed, since a send may have
  // been stored although its answer was a rejection. The participant must match as well as the id.
  const outbox = context.outbox.filter((entry) => {
    const stored = own.find(
      ({ clientMessageId, participantId }) =>
        clientMessageId === entry.clientMessageId && participantId === entry.participantId,
    );
    if (stored) acceptedSends.set(entry.clientMessageId, stored.id);
    return !stored;
  });
  // The filter always gives a new array, so its length tells whether an entry was settled. If none
  // was, the copies made above are dropped.
  return outbox.length === context.outbox.length ? synced : change(synced, { acceptedSends, outbox });
}

/**
 * The record replaces the conversation, but a later time that messages brought is kept: with 20
 * here and 15 in the record, updatedAt stays 20 while the snapshot time becomes 15. Without
 * participants in the event the known ones stay.
 */
export const syncConversation: Rule<"conversation.synced"> = (context, { conversation, participants }) =>
  change(context, {
    conversation: keepSame(context.conversation, {
      ...conversation,
      updatedAt: Math.max(context.conversation.updatedAt, conversation.updatedAt),
    }),
    conversationSnapshotAt: conversation.updatedAt,
    participants: participants ? keepSame(context.participants, participants) : context.participants,
  });

export const applyDelivery: Rule<"message.delivery"> = (context, { messageId, deliveryStatus, at }) => {
  const receipt = { deliveryStatus, at };
  const message = context.messages.find(({ id }) => id === messageId);
  if (message) return change(context, receiveMessage(context, applyReceipt(message, receipt)));
  const waiting = context.receipts.get(messageId);
  // Of the receipts for one message only one waits. A waiting "read" is not replaced by a
  // "delivered", even a later one, nor any receipt by an earlier one.
  if (waiting && (waiting.at > at || !canAdvanceDelivery(waiting.deliveryStatus, deliveryStatus))) return context;
  return change(context, { receipts: new Map(context.receipts).set(messageId, receipt) });
};

export const applyReaction: Rule<"message.reaction"> = (context, event) => {
  const { messageId, participantId, partIndex = 0, at } = event;
  const { isRemoval, value } = readReactionCommand(event.reaction);
  const place = context.messages.findIndex(({ id }) => id === messageId);
  // Sure to exist because canApplyReaction asks for a known message; this rule must not run
  // without it.
  const message = context.messages[place]!;
  const isSamePart = (reaction: MessageReaction) =>
    reaction.participantId === participantId && reaction.partIndex === partIndex;
  const previous = message.reactions?.find(isSamePart);
  // An equal time counts as already known. A removal applies only to the value that is held now:
  // if another has replaced it since, that one stays.
  if (previous && (previous.updatedAt >= at || (isRemoval && previous.reaction !== value))) return context;
  const others = (message.reactions ?? []).filter((reaction) => !isSamePart(reaction));
  // A removal is stored as null with its time and not left out, so a reaction that was made
  // earlier but arrives later is refused by the check above.
  const reaction = { partIndex, participantId, reaction: isRemoval ? null : value, updatedAt: at };
  return change(context, {
    messages: context.messages.with(place, { ...message, reactions: [...others, reaction] }),
  });
};

export function getConversationSendRequest(
  context: ConversationContext,
  { clientMessageId }: Pick<EventOf<"message.send" | "message.retry">, "clientMessageId">,
): SendRequest {
  const message = outgoing(context, clientMessageId);
  // The entry has to be in the outbox already, so this comes after enqueueMessage or retryMessage.
  if (!message) throw new Error("A send request must have an outbox entry.");
  return { type: "message.sendRequested", conversationId: context.conversation.id, message };
}
