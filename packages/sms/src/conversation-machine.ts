/*
 * Runs one SMS conversation as a state machine, with guards and context changes taken from
 * functions beside it. Sending, joining and closing belong to single states, while synced data,
 * results and receipts are handled at the root and so reach a closed conversation too, as far as
 * their guards allow. A synced conversation is stored first and then sent through "initializing",
 * which moves on to the state just stored. A send changes the outbox before requestSend runs,
 * because the request is built from the context.
 */
import { assertEvent, emit, setup } from "xstate";
import {
  acceptMessage,
  addParticipant,
  applyDelivery,
  applyReaction,
  canAddParticipant,
  canApplyReaction,
  canDismiss,
  canReceive,
  canRemoveParticipant,
  canRetry,
  canSend,
  canSyncConversation,
  canSyncMessage,
  canSyncMessages,
  type ConversationContext,
  type ConversationEvent,
  type ConversationStart,
  createContext,
  dismissMessage,
  enqueueMessage,
  type EventOf,
  getConversationSendRequest,
  isConversationReceipt,
  isCurrentResult,
  isNewMessage,
  rejectMessage,
  removeParticipant,
  retryMessage,
  type SendRequest,
  setState,
  syncConversation,
  syncMessages,
  takeInMessage,
} from "./conversation";
import type { ConversationState } from "./records";

const machine = setup({
  types: {
    context: {} as ConversationContext,
    events: {} as ConversationEvent,
    input: {} as ConversationStart,
    emitted: {} as SendRequest,
  },
  actions: {
    /** An owner may put another way in its place. */
    requestSend: emit(({ context, event }: { context: ConversationContext; event: ConversationEvent }) => {
      // Throws when the action is attached to another event, and narrows the type for the call
      // below.
      assertEvent(event, ["message.send", "message.retry"]);
      return getConversationSendRequest(context, event);
    }),
  },
});

type Type = ConversationEvent["type"];

/**
 * Lets a test of context and event serve as a guard, typed for the one kind of event it stands
 * under.
 */
const when =
  <Kind extends Type>(test: (context: ConversationContext, event: EventOf<Kind>) => boolean) =>
  ({ context, event }: { context: ConversationContext; event: EventOf<Kind> }) =>
    test(context, event);

/** Applies a rule, and leaves the context alone when the rule changes nothing. */
const take = <Kind extends Type>(rule: (context: ConversationContext, event: EventOf<Kind>) => ConversationContext) =>
  machine.enqueueActions(({ context, event, enqueue }) => {
    // The cast isn't checked at run time. It holds because each rule stands under the event that
    // it was written for.
    const next = rule(context, event as EventOf<Kind>);
    // A rule says "nothing new" by returning the same context object; an equal copy would count as
    // a change. The assignment merges, so a key that a rule leaves out keeps its old value.
    if (next !== context) enqueue.assign(next);
  });

/**
 * The machine's state and the one in the context don't follow each other by themselves.
 * Transitions that name a new state need this beside their target; a sync doesn't, as it stores
 * the state first.
 */
const become = (state: ConversationState) => take((context, { at }) => setState(context, state, at));

/**
 * Reads the context, so it works both at the start and after a sync. When the context says
 * "initializing", none of the three guards holds and the machine waits there.
 */
const startsIn =
  (state: ConversationState) =>
  ({ context }: { context: ConversationContext }) =>
    context.conversation.state === state;

/**
 * Shared by the three open states. "closed" doesn't have these, so nobody joins or leaves by such
 * an event after the end.
 */
const joining = {
  "participant.add": { guard: when(canAddParticipant), actions: take(addParticipant) },
  "participant.remove": { guard: when(canRemoveParticipant), actions: take(removeParticipant) },
};
/**
 * "as const" keeps the target as the literal "closed"; as a plain string it wouldn't fit the names
 * of the states.
 */
const closing = { "conversation.close": { target: "closed", actions: become("closed") } } as const;

/**
 * One conversation: what is known of it, and what is being sent. It goes by the state that the backend gives the
 * conversation; "closed" is final.
 */
export const conversationMachine = machine.createMachine({
  id: "smsConversation",
  context: ({ input }) => createContext(input),
  initial: "initializing",
  states: {
    initializing: {
      always: [
        { guard: startsIn("active"), target: "active" },
        { guard: startsIn("inactive"), target: "inactive" },
        { guard: startsIn("closed"), target: "closed" },
      ],
      on: {
        ...joining,
        ...closing,
        "conversation.activate": { target: "active", actions: become("active") },
      },
    },
    active: {
      on: {
        ...joining,
        ...closing,
        "conversation.deactivate": { target: "inactive", actions: become("inactive") },
        "message.send": { guard: when(canSend), actions: [take(enqueueMessage), "requestSend"] },
        "message.retry": { guard: when(canRetry), actions: [take(retryMessage), "requestSend"] },
      },
    },
    inactive: {
      on: {
        ...joining,
        ...closing,
        "conversation.activate": { target: "active", actions: become("active") },
        "message.send": {
          guard: when(canSend),
          target: "active",
          actions: [become("active"), take(enqueueMessage), "requestSend"],
        },
        "message.retry": {
          guard: when(canRetry),
          target: "active",
          actions: [become("active"), take(retryMessage), "requestSend"],
        },
        "message.received": {
          guard: when(isNewMessage),
          target: "active",
          actions: [take(takeInMessage), become("active")],
        },
      },
    },
    closed: {},
  },
  on: {
    "conversation.synced": {
      guard: when(canSyncConversation),
      target: ".initializing",
      actions: take(syncConversation),
    },
    "message.accepted": { guard: when(isCurrentResult), actions: take(acceptMessage) },
    "message.rejected": { guard: when(isCurrentResult), actions: take(rejectMessage) },
    "message.delivery": { guard: when(isConversationReceipt), actions: take(applyDelivery) },
    "message.dismiss": { guard: when(canDismiss), actions: take(dismissMessage) },
    "message.reaction": { guard: when(canApplyReaction), actions: take(applyReaction) },
    "message.received": { guard: when(canReceive), actions: take(takeInMessage) },
    "message.synced": {
      guard: when(canSyncMessage),
      actions: take<"message.synced">((context, { message }) => syncMessages(context, [message])),
    },
    "messages.synced": {
      guard: when(canSyncMessages),
      actions: take<"messages.synced">((context, { messages }) => syncMessages(context, messages)),
    },
  },
});
