/*
 * Runs one child machine for each conversation and keeps a thread beside it with what belongs to
 * the viewer, such as the draft and the read state. An event for a conversation is offered to its
 * child first and forwarded only if the child can take it. The child's new state comes back as a
 * snapshot notice, which is copied into the thread and may count an arrived message as read. A
 * send travels the other way: the child asks the inbox, and the inbox emits the request for its
 * owner to carry out.
 */
import { assertEvent, sendParent, setup, type SnapshotFrom } from "xstate";
import {
  type Alike,
  type ConversationEvent,
  type EventOf,
  getConversationSendRequest,
  type SendRequest,
} from "./conversation";
import { conversationMachine } from "./conversation-machine";
import type { ConversationDraft, ConversationId } from "./records";
import {
  type ConversationInput,
  createInboxThread,
  getInboxThread,
  getReadState,
  getUnreadCount,
  getViewerParticipantIds,
  type InboxContext,
  type InboxThread,
  type InboxViewer,
  nextVersion,
  type ReadState,
  sameViewer,
} from "./thread";

interface SendRequested {
  type: "inbox.sendRequested";
  request: SendRequest;
  /** The child machine that asks. */
  actorId: string;
}

type Named = { conversationId: ConversationId };

export type InboxEvent =
  | { type: "conversation.add"; conversation: ConversationInput }
  | ({ type: "conversation.remove" } & Named)
  | { type: "conversation.select"; conversationId: ConversationId | null; at: number }
  | ({ type: "conversation.event"; event: ConversationEvent } & Named)
  | Alike<"conversation.read" | "conversation.unread", { at: number } & Named>
  | ({ type: "conversation.read.synced"; read: ReadState; viewer: InboxViewer } & Named)
  | ({ type: "draft.change"; draft: ConversationDraft } & Named)
  | ({ type: "draft.send"; clientMessageId: string; at: number } & Named)
  | ({ type: "draft.synced"; draft: ConversationDraft; updatedAt: number } & Named)
  | { type: "inbox.viewing"; isViewing: boolean; at: number }
  | SendRequested
  | { type: `xstate.snapshot.${string}`; snapshot: SnapshotFrom<typeof conversationMachine> };

/**
 * Extract keeps only members whose whole type fits, so events that share their fields need Alike
 * to give each name a member of its own.
 */
type InboxEventOf<Type extends InboxEvent["type"]> = Extract<InboxEvent, { type: Type }>;

export interface ReadChanged extends Named {
  type: "conversation.readChanged";
  read: ReadState;
  viewer: InboxViewer;
}

export interface InboxStart {
  viewer: InboxViewer;
  conversations?: readonly ConversationInput[];
  isViewing?: boolean;
}

/**
 * The child's requestSend is filled in here: it asks the parent and gives the child's own id, so
 * that a request from a replaced child can be told apart.
 */
const conversation = conversationMachine.provide({
  actions: {
    requestSend: sendParent(({ context, event, self }): SendRequested => {
      assertEvent(event, ["message.send", "message.retry"]);
      return { type: "inbox.sendRequested", request: getConversationSendRequest(context, event), actorId: self.id };
    }),
  },
});

/**
 * The empty objects only carry types; no value is read from them.
 */
const machine = setup({
  types: {
    context: {} as InboxContext,
    events: {} as InboxEvent,
    input: {} as InboxStart,
    emitted: {} as ReadChanged | SendRequest,
  },
  actors: { conversation },
});

/**
 * Gives null when the conversation is unknown or the viewer is not among its participants. The
 * guard and forwardEvent both call it, so what is checked is what gets sent.
 */
export function draftSendEvent(
  context: InboxContext,
  { conversationId, clientMessageId, at }: Omit<InboxEventOf<"draft.send">, "type">,
): EventOf<"message.send"> | null {
  const thread = getInboxThread(context, conversationId);
  const sender = thread?.context.participants.find(({ entity }) => sameViewer(entity, context.viewer));
  return thread && sender ? { type: "message.send", at, ...thread.draft, clientMessageId, senderId: sender.id } : null;
}

export const readEmission = (
  { viewer }: InboxContext,
  conversationId: ConversationId,
  read: ReadState,
): ReadChanged => ({ type: "conversation.readChanged", conversationId, read, viewer });

/**
 * Asks the child itself, so its tests are not repeated here. An event it would ignore is turned
 * down before anything in the thread changes, such as the draft being emptied.
 */
const accepts = (thread: InboxThread | undefined, event: ConversationEvent | null): boolean =>
  Boolean(thread && event && thread.actor.getSnapshot().can(event));

/** The inbox with this thread changed; the very same one when nothing differs. */
function changeThread(context: InboxContext, id: ConversationId, fields: Partial<InboxThread>): InboxContext {
  const thread = getInboxThread(context, id);
  if (!thread) return context;
  // Compares by identity, so a copied object counts as a change.
  const isChanged = Object.entries(fields).some(([name, value]) => thread[name as keyof InboxThread] !== value);
  return isChanged ? { ...context, threads: new Map(context.threads).set(id, { ...thread, ...fields }) } : context;
}

type Type = InboxEvent["type"];

const when =
  <Kind extends Type>(test: (context: InboxContext, event: InboxEventOf<Kind>) => boolean) =>
  ({ context, event }: { context: InboxContext; event: InboxEventOf<Kind> }) =>
    test(context, event);

const take = <Kind extends Type>(rule: (context: InboxContext, event: InboxEventOf<Kind>) => InboxContext) =>
  machine.enqueueActions(({ context, event, enqueue }) => {
    const next = rule(context, event as InboxEventOf<Kind>);
    // Without a difference no assign runs, so the context stays the same object.
    if (next !== context) enqueue.assign(next);
  });

type ReadChange = { id: ConversationId; read: ReadState } | null;

/** Changes how far the viewer has read, and emits it, since the machine's owner stores it. */
const takeRead = <Kind extends Type>(rule: (context: InboxContext, event: InboxEventOf<Kind>) => ReadChange) =>
  machine.enqueueActions(({ context, event, enqueue }) => {
    const changed = rule(context, event as InboxEventOf<Kind>);
    if (!changed) return;
    // This line and the next work from one changed state, so what is emitted is what the thread
    // holds.
    enqueue.assign(changeThread(context, changed.id, { read: changed.read }));
    enqueue.emit(readEmission(context, changed.id, changed.read));
  });

/**
 * markUnread and others behind this guard take the thread for granted.
 */
const hasConversation = ({ context, event }: { context: InboxContext; event: Named }) =>
  context.threads.has(event.conversationId);

function readNow(context: InboxContext, id: ConversationId | null, at: number): ReadChange {
  const thread = id && getInboxThread(context, id);
  if (!thread) return null;
  const read = getReadState(thread, at);
  // The same object back means that there was nothing more to read; null then keeps takeRead from
  // emitting.
  return read === thread.read ? null : { id, read };
}

const markRead = takeRead<"conversation.read">((context, event) => readNow(context, event.conversationId, event.at));

/** Only messages on screen count as read. */
const markSeen = takeRead<"conversation.select" | "inbox.viewing">((context, { at }) =>
  context.isViewing ? readNow(context, context.selectedId, at) : null,
);

const markUnread = takeRead<"conversation.unread">((context, { conversationId: id, at }) => {
  const { read } = getInboxThread(context, id)!;
  // Only the flag and the time change; throughIndex stays. Asking twice gives null the second time
  // and emits nothing.
  return read.markedUnread ? null : { id, read: { ...read, markedUnread: true, updatedAt: nextVersion(at, read) } };
});

/** Two windows may each have read further in another respect. */
function mergeRead(local: ReadState, remote: ReadState): ReadState {
  // At equal times this is the local state, but the flag is then settled by both sides. Each
  // window gets the same result whichever state it holds as local: unread through 5 at 50 and read
  // through 9 at 40 give unread through 9 at 50.
  const newer = remote.updatedAt > local.updatedAt ? remote : local;
  const markedUnread =
    remote.updatedAt === local.updatedAt ? remote.markedUnread && local.markedUnread : newer.markedUnread;
  const throughIndex = Math.max(local.throughIndex, remote.throughIndex);
  // Keeps the local object where the remote one adds nothing, so that the thread does not count as
  // changed.
  const isSame = newer === local && markedUnread === local.markedUnread && throughIndex === local.throughIndex;
  return isSame ? local : { markedUnread, throughIndex, updatedAt: newer.updatedAt };
}

const rememberEventTime = take<"conversation.event" | "draft.send">((context, event) => {
  const thread = getInboxThread(context, event.conversationId)!;
  // A draft.send has its time on itself, a conversation.event in the event it carries. readArrived
  // later uses the latest of them when it sets the time of reading.
  const { at } = event.type === "draft.send" ? event : event.event;
  return changeThread(context, event.conversationId, { lastEventAt: Math.max(thread.lastEventAt, at) });
});

const forwardEvent = machine.enqueueActions(({ context, event, enqueue }) => {
  assertEvent(event, ["conversation.event", "draft.send"]);
  const thread = getInboxThread(context, event.conversationId);
  // The draft is read from the thread here, so this action has to run before the one that empties
  // it.
  const inner = event.type === "draft.send" ? draftSendEvent(context, event) : event.event;
  // The guards have ruled this out; it throws so that an event is not lost without a sign.
  if (!thread || !inner) throw new Error("Cannot route an event to an unknown conversation.");
  enqueue.sendTo(thread.actor, inner);
});

type Notice = InboxEventOf<`xstate.snapshot.${string}`>;

/** A child that was replaced sends no more notices. */
function noticedThread(context: InboxContext, { type, snapshot }: Notice): InboxThread | null {
  // The name is compared as well as the conversation. If conversation-1 was removed and its
  // conversation added again as conversation-3, a late notice from the first must not overwrite
  // the new thread.
  const thread = getInboxThread(context, snapshot.context.conversation.id);
  return thread && type === `xstate.snapshot.${thread.actor.id}` ? thread : null;
}

const syncConversation = take<Notice["type"]>((inbox, event) => {
  const thread = noticedThread(inbox, event);
  if (!thread) return inbox;
  const { context } = event.snapshot;
  const viewerParticipantIds = getViewerParticipantIds(context, inbox.viewer, thread.viewerParticipantIds);
  return changeThread(inbox, context.conversation.id, { context, viewerParticipantIds });
});

/** A message that arrives in the open conversation is read, unless the viewer has marked it unread. */
const readArrived = takeRead<Notice["type"]>((inbox, event) => {
  // Runs after syncConversation, so the thread already holds the message that the unread count is
  // to find.
  const thread = noticedThread(inbox, event);
  const { id, updatedAt } = event.snapshot.context.conversation;
  if (!thread || !inbox.isViewing || inbox.selectedId !== id) return null;
  if (thread.read.markedUnread || getUnreadCount(thread) === 0) return null;
  // A notice carries no time of its own, so the later of the last event and the conversation's
  // update stands for now.
  return readNow(inbox, id, Math.max(thread.lastEventAt, updatedAt));
});

/**
 * The count only goes up and no number is used again, so an id names one child for the life of the
 * inbox.
 */
const actorName = (count: number) => `conversation-${count}`;

/** All conversations of the member, each a child of its own. */
export const inboxMachine = machine.createMachine({
  id: "smsInbox",
  context: ({ input: { viewer, conversations = [], isViewing = true }, spawn }) => {
    const threads = new Map<ConversationId, InboxThread>();
    for (const [count, input] of conversations.entries()) {
      const { id } = input.conversation;
      if (threads.has(id)) throw new Error(`Duplicate conversation: ${id}`);
      // syncSnapshot makes the child report each new state as xstate.snapshot followed by its id,
      // which is how the threads are kept up to date.
      const actor = spawn("conversation", { id: actorName(count), input, syncSnapshot: true });
      threads.set(id, createInboxThread(actor, input, viewer));
    }
    // The children above took 0 to length - 1, so the next free number is the length.
    return { viewer, threads, selectedId: null, isViewing, nextActorId: conversations.length };
  },
  on: {
    "conversation.add": {
      guard: when((context, event) => !context.threads.has(event.conversation.conversation.id)),
      actions: machine.assign(({ context, event, spawn }) => {
        assertEvent(event, "conversation.add");
        const { conversation: input } = event;
        const { viewer, threads, nextActorId } = context;
        const actor = spawn("conversation", { id: actorName(nextActorId), input, syncSnapshot: true });
        const thread = createInboxThread(actor, input, viewer);
        return { threads: new Map(threads).set(input.conversation.id, thread), nextActorId: nextActorId + 1 };
      }),
    },
    "conversation.event": {
      guard: when((context, { conversationId, event }) => accepts(getInboxThread(context, conversationId), event)),
      actions: [rememberEventTime, forwardEvent],
    },
    "conversation.read": { guard: hasConversation, actions: markRead },
    "conversation.read.synced": {
      guard: when(
        (context, event) => context.threads.has(event.conversationId) && sameViewer(event.viewer, context.viewer),
      ),
      actions: take<"conversation.read.synced">((context, { conversationId, read }) =>
        changeThread(context, conversationId, { read: mergeRead(getInboxThread(context, conversationId)!.read, read) }),
      ),
    },
    "conversation.remove": {
      guard: hasConversation,
      actions: machine.enqueueActions(({ context, event, enqueue }) => {
        assertEvent(event, "conversation.remove");
        const threads = new Map(context.threads);
        // The child is taken from the copied map before its entry is deleted, as the map is the
        // way to reach it.
        enqueue.stopChild(threads.get(event.conversationId)!.actor);
        threads.delete(event.conversationId);
        // A removed conversation can't stay selected, as selectedId has to name a known thread or
        // be null.
        const selectedId = context.selectedId === event.conversationId ? null : context.selectedId;
        enqueue.assign({ threads, selectedId });
      }),
    },
    "conversation.select": {
      guard: when((context, { conversationId }) => conversationId === null || context.threads.has(conversationId)),
      actions: [
        take<"conversation.select">((context, { conversationId: selectedId }) => ({ ...context, selectedId })),
        markSeen,
      ],
    },
    "conversation.unread": { guard: hasConversation, actions: markUnread },
    "draft.change": {
      guard: hasConversation,
      actions: take<"draft.change">((context, { conversationId, draft }) =>
        changeThread(context, conversationId, { draft: { ...draft } }),
      ),
    },
    "draft.send": {
      guard: when((context, event) =>
        accepts(getInboxThread(context, event.conversationId), draftSendEvent(context, event)),
      ),
      actions: [
        rememberEventTime,
        forwardEvent,
        take<"draft.send">((context, { conversationId }) =>
          changeThread(context, conversationId, { draft: { body: "", attachments: [] } }),
        ),
      ],
    },
    "draft.synced": {
      guard: hasConversation,
      actions: take<"draft.synced">((context, { conversationId, draft, updatedAt }) => {
        const known = getInboxThread(context, conversationId)!;
        // An equal time is old news too. Typing does not move draftUpdatedAt, so a stored draft
        // with a later time replaces what has been typed since.
        if (updatedAt <= known.draftUpdatedAt) return context;
        // Its own draft was stored.
        const next = draft === known.draft ? draft : { ...draft };
        return changeThread(context, conversationId, { draft: next, draftUpdatedAt: updatedAt });
      }),
    },
    "inbox.sendRequested": {
      guard: when(
        (context, { request, actorId }) => getInboxThread(context, request.conversationId)?.actor.id === actorId,
      ),
      actions: machine.emit(({ event }) => {
        assertEvent(event, "inbox.sendRequested");
        return event.request;
      }),
    },
    "inbox.viewing": {
      actions: [take<"inbox.viewing">((context, { isViewing }) => ({ ...context, isViewing })), markSeen],
    },
    "xstate.snapshot.*": { actions: [syncConversation, readArrived] },
  },
});
