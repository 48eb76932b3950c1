import type { ActorRefFrom } from "xstate";
import type { ConversationContext, ConversationStart } from "./conversation";
import type { conversationMachine } from "./conversation-machine";
import type { ConversationDraft, ConversationId, ParticipantEntity, ParticipantId } from "./records";

/** The member who looks at the inbox. */
export type InboxViewer = Extract<ParticipantEntity, { kind: "membership" }>;

export interface ReadState {
  markedUnread: boolean;
  /** Messages up to this place are read; -1 when none is. */
  throughIndex: number;
  /** Its version, which grows with each change. */
  updatedAt: number;
}

export interface ConversationInput extends ConversationStart {
  draft?: ConversationDraft;
  draftUpdatedAt?: number;
  read?: Partial<ReadState>;
  viewerParticipantIds?: readonly ParticipantId[];
}

export type ConversationActor = ActorRefFrom<typeof conversationMachine>;

/** A conversation with the viewer's own read state and draft. */
export interface InboxThread {
  actor: ConversationActor;
  context: ConversationContext;
  draft: ConversationDraft;
  /** The version of the latest stored draft that is taken in or confirmed; typing doesn't change it. */
  draftUpdatedAt: number;
  lastEventAt: number;
  read: ReadState;
  /** Also the viewer's participants that have left: the messages that they wrote stay the viewer's. */
  viewerParticipantIds: readonly ParticipantId[];
}

export interface InboxContext {
  viewer: InboxViewer;
  threads: ReadonlyMap<ConversationId, InboxThread>;
  selectedId: ConversationId | null;
  /** The selected conversation is on screen and looked at. */
  isViewing: boolean;
  nextActorId: number;
}

export const sameViewer = (entity: ParticipantEntity, viewer: InboxViewer): boolean =>
  entity.kind === "membership" && entity.membershipId === viewer.membershipId;

export function getViewerParticipantIds(
  { participants }: Pick<ConversationContext, "participants">,
  viewer: InboxViewer,
  previous: readonly ParticipantId[] = [],
): readonly ParticipantId[] {
  const joined = participants.filter(({ id, entity }) => sameViewer(entity, viewer) && !previous.includes(id));
  return joined.length > 0 ? [...previous, ...joined.map(({ id }) => id)] : previous;
}

export const getInboxThread = (
  { threads }: Pick<InboxContext, "threads">,
  id: ConversationId,
): InboxThread | undefined => threads.get(id);

type Read = Pick<InboxThread, "context" | "read" | "viewerParticipantIds">;

export function getUnreadCount({ context, read, viewerParticipantIds }: Read): number {
  let count = 0;
  // By `index`, from the end: messages that are read stand in front.
  for (let place = context.messages.length - 1; place >= 0; place -= 1) {
    const message = context.messages[place]!;
    if (message.index <= read.throughIndex) break;
    if (!viewerParticipantIds.includes(message.participantId)) count += 1;
  }
  return count;
}

export const nextVersion = (at: number, { updatedAt }: ReadState): number => Math.max(at, updatedAt + 1);

/** Marks everything known as read. Returns the very same state when it was read before. */
export function getReadState({ context, read }: Read, at: number): ReadState {
  const throughIndex = Math.max(read.throughIndex, context.messages.at(-1)?.index ?? -1);
  if (throughIndex === read.throughIndex && !read.markedUnread) return read;
  return { markedUnread: false, throughIndex, updatedAt: nextVersion(at, read) };
}

export function createInboxThread(
  actor: ConversationActor,
  input: ConversationInput,
  viewer: InboxViewer,
): InboxThread {
  const { context } = actor.getSnapshot();
  return {
    actor,
    context,
    draft: input.draft ?? { body: "", attachments: [] },
    draftUpdatedAt: input.draftUpdatedAt ?? 0,
    lastEventAt: input.conversation.updatedAt,
    read: { markedUnread: false, throughIndex: -1, updatedAt: 0, ...input.read },
    viewerParticipantIds: getViewerParticipantIds(context, viewer, input.viewerParticipantIds),
  };
}
