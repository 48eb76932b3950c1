import type { AgentChatEvent } from "../events";
import { type AgentChatMessage, type AgentChatPart, type AgentToolPart, isToolPart } from "../messages";

/** What only this window knows: a message on its way to the agent, and one that didn't arrive. */
export type LocalEvent =
  | { type: "message.submitted"; data: { clientMessageId: string; text: string } }
  | { type: "message.withdrawn"; data: { clientMessageId: string } };

export interface MessageProjection {
  messages: AgentChatMessage[];
}

export interface MessageReducer<Data> {
  initial: () => Data;
  reduce: (data: Data, event: AgentChatEvent | LocalEvent) => Data;
}

/** Turns events into messages. Whatever an event doesn't touch stays the same object. */
export const defaultMessageReducer = (): MessageReducer<MessageProjection> => ({
  initial: () => ({ messages: [] }),
  reduce(projection, event) {
    const messages = reduceMessages(projection.messages, event);
    return messages === projection.messages ? projection : { ...projection, messages };
  },
});

function reduceMessages(messages: AgentChatMessage[], event: AgentChatEvent | LocalEvent): AgentChatMessage[] {
  switch (event.type) {
    case "message.submitted": {
      const { clientMessageId, text } = event.data;
      return [...messages, userMessage(clientMessageId, text, { optimistic: true, status: "submitted" })];
    }
    case "message.withdrawn":
      return messages.filter(({ id }) => id !== event.data.clientMessageId);
    case "message.received": {
      const { clientMessageId, messageId, text, turnId } = event.data;
      if (messages.some(({ id }) => id === messageId)) return messages;
      const received = userMessage(messageId, text, { turnId });
      const place = messages.findIndex(({ id }) => id === clientMessageId);
      return place < 0 ? [...messages, received] : messages.with(place, received);
    }
    case "step.started":
      return inReply(messages, event.data.turnId, (parts) => [...parts, { type: "step-start" }]);
    case "text.delta":
    case "reasoning.delta":
      return inReply(messages, event.data.turnId, (parts) => withText(parts, event));
    case "actions.requested":
      return inReply(messages, event.data.turnId, (parts) => [
        ...parts,
        ...event.data.calls
          .filter(({ toolCallId }) => !parts.some((part) => isToolPart(part) && part.toolCallId === toolCallId))
          .map((call): AgentToolPart => ({ type: "dynamic-tool", state: "input-available", ...call })),
      ]);
    case "action.partial":
    case "action.result":
    case "input.requested":
    case "input.answered":
      return inReply(messages, event.data.turnId, (parts) => withChangedTool(parts, event.data.toolCallId, event));
    case "turn.completed":
    case "turn.cancelled":
      return messages.some(({ id }) => id === event.data.turnId)
        ? inReply(messages, event.data.turnId, settled)
        : messages;
    case "turn.failed":
      return inReply(messages, event.data.turnId, (parts) => [
        ...settled(parts),
        { type: "text", text: event.data.message, state: "done" },
      ]);
    case "turn.started":
    case "step.completed":
    case "compaction.requested":
    case "compaction.completed":
      return messages;
    default:
      // A newer service may send further types.
      event satisfies never;
      return messages;
  }
}

const userMessage = (id: string, text: string, metadata: AgentChatMessage["metadata"]): AgentChatMessage => ({
  id,
  role: "user",
  parts: [{ type: "text", text, state: "done" }],
  metadata: metadata!,
});

/** A turn has one reply, which carries the turn's id. */
function inReply(
  messages: AgentChatMessage[],
  turnId: string,
  change: (parts: AgentChatPart[]) => AgentChatPart[],
): AgentChatMessage[] {
  const place = messages.findLastIndex(({ id }) => id === turnId);
  const reply = messages[place];
  if (!reply) return [...messages, { id: turnId, role: "assistant", parts: change([]), metadata: { turnId } }];
  const parts = change(reply.parts);
  return parts === reply.parts ? messages : messages.with(place, { ...reply, parts });
}

type Delta = Extract<AgentChatEvent, { type: "text.delta" | "reasoning.delta" }>;

function withText(parts: AgentChatPart[], { type, data: { partIndex, text, done } }: Delta): AgentChatPart[] {
  const kind = type === "text.delta" ? "text" : "reasoning";
  const state = done ? "done" : "streaming";
  const place = parts.findLastIndex(
    (part) => part.type === kind && "partIndex" in part && part.partIndex === partIndex,
  );
  const part = parts[place];
  if (!part) return text ? [...parts, { type: kind, text, state, partIndex }] : parts;
  return parts.with(place, { ...part, type: kind, text: ("text" in part ? part.text : "") + text, state, partIndex });
}

type ToolEvent = Extract<
  AgentChatEvent,
  { type: "action.partial" | "action.result" | "input.requested" | "input.answered" }
>;

function withChangedTool(parts: AgentChatPart[], toolCallId: string, event: ToolEvent): AgentChatPart[] {
  const place = parts.findLastIndex((part) => isToolPart(part) && part.toolCallId === toolCallId);
  const part = parts[place];
  return part && isToolPart(part) ? parts.with(place, { ...part, ...changeOf(part, event) }) : parts;
}

function changeOf({ toolMetadata }: AgentToolPart, { type, data }: ToolEvent): Partial<AgentToolPart> {
  const ryn = toolMetadata?.ryn;
  switch (type) {
    case "action.partial":
      return { state: "output-available", output: data.output, partial: true };
    case "action.result":
      if (data.denied) return { state: "output-denied" };
      if (data.error !== undefined) return { state: "output-error", errorText: data.error };
      return { state: "output-available", output: data.output, partial: false };
    case "input.requested":
      return {
        toolMetadata: { ...toolMetadata, ryn: { ...ryn, inputRequest: data.request } },
        ...(data.request.display === "approval" && { state: "approval-requested" }),
      };
    case "input.answered": {
      const { requestId: _, ...inputResponse } = data.response;
      return {
        toolMetadata: { ...toolMetadata, ryn: { ...ryn, inputResponse } },
        ...(ryn?.inputRequest?.display === "approval" && { state: "approval-responded" }),
      };
    }
    default:
      return type satisfies never;
  }
}

const RUNNING: ReadonlySet<string> = new Set(["input-streaming", "input-available", "approval-responded"]);

/** Closes the parts that a turn left open when it ended. */
function settled(parts: AgentChatPart[]): AgentChatPart[] {
  const next = parts.map((part): AgentChatPart => {
    if ("text" in part) return part.state === "streaming" ? { ...part, state: "done" } : part;
    if (!isToolPart(part)) return part;
    if (part.state === "approval-requested") return { ...part, state: "output-denied" };
    return RUNNING.has(part.state) || part.partial
      ? { ...part, state: "output-error", partial: false, errorText: "The turn ended before this was done." }
      : part;
  });
  return next.some((part, index) => part !== parts[index]) ? next : parts;
}
