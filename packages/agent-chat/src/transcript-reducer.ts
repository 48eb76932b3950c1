/*
 * Wraps the default message reducer and adds two things to its messages: labels on tool calls and
 * notices for compactions. The default reducer's own state travels under a symbol beside the shown
 * messages, so its next step starts from messages without these additions. Each event goes through
 * it first; changed messages are then labelled, merged into the places already shown, and a
 * compaction is applied last. Objects that an event didn't touch are reused throughout.
 */
import {
  defaultMessageReducer,
  type LocalEvent,
  type MessageProjection,
  type MessageReducer,
} from "./client/default-message-reducer";
import type { AgentChatEvent } from "./events";
import type { AgentChatMessage, AgentToolPart, CompactionNotice } from "./messages";
import { isToolPart } from "./messages";

/** The library's own view of the chat, without what is added here. Copies of the state that are stored leave it out. */
const defaultProjection = Symbol("ryn.defaultMessageProjection");

export interface AgentChatData {
  messages: AgentChatMessage[];
  [defaultProjection]?: MessageProjection;
}

type LabelOf = (part: AgentToolPart) => string | undefined;
type CompactionEvent = Extract<AgentChatEvent, { type: "compaction.requested" | "compaction.completed" }>;

/** The transcript as it is shown: tool calls keep their labels, and compactions stand where they happened. */
export function toolLabelMessageReducer({ label }: { label?: LabelOf } = {}): MessageReducer<AgentChatData> {
  const library = defaultMessageReducer();
  const relabel = label && relabelWith(label);
  /** Shown messages by the library's own message, which stays the same object until an event touches it. */
  const shown = new WeakMap<AgentChatMessage, AgentChatMessage>();
  return {
    initial() {
      const projection = library.initial();
      return { messages: projection.messages, [defaultProjection]: projection };
    },
    reduce(data, event) {
      // State read back from JSON has no symbol key. The projection is then rebuilt from the shown
      // messages, without the notices, which are made only here.
      const projection = data[defaultProjection] ?? { messages: data.messages.filter(isLibrarys) };
      const next = library.reduce(projection, event);
      const isCompaction = event.type === "compaction.requested" || event.type === "compaction.completed";
      // Returning the same object tells callers that nothing changed. A compaction goes on
      // regardless, since its notice is added below even when the projection is the same.
      if (next === projection && !isCompaction) return data;
      const presentation = presentationOf(event);
      const projected = next.messages.map((message) => {
        // A message already labelled is returned as the same object. The cache is keyed by
        // identity, so it relies on the default reducer replacing a message rather than altering
        // it.
        const known = shown.get(message);
        if (known) return known;
        // The version shown before still has labels that the fresh projection may lack.
        const previous = data.messages.findLast(({ id }) => id === message.id);
        const labelled = message === previous ? message : preserveToolLabels(message, previous, presentation, relabel);
        shown.set(message, labelled);
        return labelled;
      });
      // Merging comes first, so that a new notice lands after the messages known at this moment.
      const messages = mergeMessages(data.messages, projected);
      return { messages: isCompaction ? applyCompaction(messages, event) : messages, [defaultProjection]: next };
    },
  };
}

type Relabel = (part: AgentToolPart) => AgentToolPart | undefined;

/** A long answer has many calls and changes one at a time: the others stay as they are. */
function relabelWith(label: LabelOf): Relabel {
  const known = new WeakMap<AgentToolPart, AgentToolPart | undefined>();
  return (part) => {
    // `has` is asked rather than `get`, because undefined is a valid remembered answer: the label
    // function had nothing to say for this part.
    if (!known.has(part)) {
      const text = label(part);
      known.set(part, text === undefined ? undefined : withLabel(part, text));
    }
    return known.get(part);
  };
}

/**
 * The same part comes back when the label is absent or unchanged, which keeps the identity checks
 * further down meaningful.
 */
const withLabel = (part: AgentToolPart, label: string | undefined): AgentToolPart =>
  label === undefined || label === part.label ? part : { ...part, label };

/**
 * Notices are told apart by their role alone, so a system message from elsewhere would be treated
 * as one.
 */
const isLibrarys = ({ role }: AgentChatMessage): boolean => role !== "system";

type Presentation = Record<string, { label: string }> | undefined;

function presentationOf(event: AgentChatEvent | LocalEvent): Presentation {
  const isAction =
    event.type === "actions.requested" || event.type === "action.partial" || event.type === "action.result";
  return isAction ? event.data.presentation : undefined;
}

export function preserveToolLabels(
  message: AgentChatMessage,
  previous: AgentChatMessage | undefined,
  presentation: Presentation,
  override: Relabel | undefined,
): AgentChatMessage {
  const labelBefore = (callId: string) =>
    previous?.parts.filter(isToolPart).find(({ toolCallId }) => toolCallId === callId)?.label;
  const parts = message.parts.map((part) => {
    if (!isToolPart(part)) return part;
    // `Object.hasOwn` keeps a call id such as "constructor" from finding an inherited property.
    const given =
      presentation && Object.hasOwn(presentation, part.toolCallId) ? presentation[part.toolCallId] : undefined;
    // The configured label wins, then the event's, then the part's own, then the one shown before
    // under the same call id.
    return override?.(part) ?? withLabel(part, given?.label ?? part.label ?? labelBefore(part.toolCallId));
  });
  // A new message is made only when some part was replaced; otherwise the caller gets its own
  // object back.
  return parts.some((part, index) => part !== message.parts[index]) ? { ...message, parts } : message;
}

/** Messages keep their places, also between notices; new ones come before the one that follows them. */
export function mergeMessages(previous: AgentChatMessage[], next: AgentChatMessage[]): AgentChatMessage[] {
  // Usually only one message has grown.
  if (previous.length === next.length && previous.every(({ id }, index) => id === next[index]!.id)) return next;
  const byId = new Map(next.map((message) => [message.id, message]));
  // Earlier places are kept: a message gives way to its newer version, one that is gone from
  // `next` drops out, and notices stay.
  const merged = previous.flatMap((message) => (isLibrarys(message) ? (byId.get(message.id) ?? []) : message));
  const placed = new Set(merged.map(({ id }) => id));
  for (const [index, message] of next.entries()) {
    if (placed.has(message.id)) continue;
    // With [a, notice, t1] shown and [a, b, t1] coming in, "b" is new and its follower is "t1",
    // giving [a, notice, b, t1]. Without a placed follower it goes to the end.
    const follower = next.slice(index + 1).find(({ id }) => placed.has(id));
    merged.splice(follower ? merged.findIndex(({ id }) => id === follower.id) : merged.length, 0, message);
    placed.add(message.id);
  }
  return merged;
}

export function compactionEventId({ type, data, meta }: CompactionEvent): string {
  // A live event may still carry a date where a stored one has text.
  const at = meta.at && new Date(meta.at).toISOString();
  // The event's own id is preferred. Otherwise the parts are joined, with an absent time left
  // empty, as in "compaction:s::1:compaction.requested"; the type keeps a request and its
  // completion apart.
  return `compaction:${meta.id ?? [data.sessionId, at, data.sequence, type].join(":")}`;
}

const TEXTS = {
  compacting: "Compacting Context - This could take a few minutes",
  compacted: "Automatically Compacted Context",
};

export function applyCompaction(messages: AgentChatMessage[], event: CompactionEvent): AgentChatMessage[] {
  const id = compactionEventId(event);
  // The stored events are compared rather than the message ids, because a finished notice keeps
  // its request's id and would hide that the completion was already told.
  const isApplied = messages.some(({ metadata }) =>
    [metadata?.compaction?.requested, metadata?.compaction?.completed].some(
      (known) => known && compactionEventId(known) === id,
    ),
  );
  if (isApplied) return messages;
  if (event.type === "compaction.requested")
    return [...messages, notice(id, event.data.turnId, { state: "compacting", requested: event })];
  // The search runs from the end, so with two open requests the later one is completed. If none
  // matches, the index is -1 and `pending` is undefined.
  const place = messages.findLastIndex(({ metadata }) => isCompletedBy(metadata?.compaction, event));
  const pending = messages[place];
  const requested = pending?.metadata?.compaction?.requested;
  // Keeping the pending notice's id makes this the same message in a new state, and the request
  // stays with it so that a repeat is still recognized.
  const done = notice(pending?.id ?? id, event.data.turnId, {
    state: "compacted",
    completed: event,
    ...(requested && { requested }),
  });
  // `with` copies the array, so the previous state isn't altered.
  return pending ? messages.with(place, done) : [...messages, done];
}

const notice = (id: string, turnId: string, compaction: CompactionNotice): AgentChatMessage => ({
  id,
  role: "system",
  parts: [{ type: "text", text: TEXTS[compaction.state] }],
  metadata: { turnId, compaction },
});

function isCompletedBy(notice: CompactionNotice | undefined, { data, meta }: CompactionEvent): boolean {
  if (notice?.state !== "compacting" || !notice.requested) return false;
  const { data: asked, meta: askedMeta } = notice.requested;
  const isSame = (["sessionId", "turnId", "stepIndex", "modelId"] as const).every(
    (field) => asked[field] === data[field],
  );
  // Delivery ids separate two compactions only when both events carry them: ["a"] and ["b"] don't
  // match, while ["a"] and none do.
  const [before = [], now = []] = [askedMeta.deliveryIds, meta.deliveryIds];
  return isSame && (before.length === 0 || now.length === 0 || before.some((delivery) => now.includes(delivery)));
}
