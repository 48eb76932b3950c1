/*
 * Folds the event list into one timing record per turn, keyed by turn id, and finds the latest
 * assistant message. Events are taken in the order given, and later changes are laid over earlier
 * ones.
 */
import type { AgentChatEvent } from "../events";
import type { AgentChatMessage } from "../messages";

export interface TurnRenderState {
  /** All in milliseconds. */
  startedAt?: number;
  completedAt?: number;
  /** Shown beside the turn's messages. */
  displayAt?: number;
  isComplete: boolean;
}

export function getTurnRenderStates(events: readonly AgentChatEvent[]): ReadonlyMap<string, TurnRenderState> {
  const states = new Map<string, TurnRenderState>();
  for (const { type, data, meta } of events) {
    const state = states.get(data.turnId) ?? { isComplete: false };
    const at = meta.at === undefined ? undefined : Date.parse(meta.at);
    const change = changeOf(type, state, at);
    if (change) states.set(data.turnId, { ...state, ...change });
  }
  return states;
}

function changeOf(
  type: AgentChatEvent["type"],
  { displayAt }: TurnRenderState,
  at: number | undefined,
): Partial<TurnRenderState> | undefined {
  switch (type) {
    case "turn.started":
      // Spreading `false` adds nothing, so an event without a time leaves an earlier time alone
      // instead of overwriting it with undefined.
      return { ...(at !== undefined && { startedAt: at }) };
    case "turn.completed":
    case "turn.cancelled":
    case "turn.failed":
      return { ...(at !== undefined && { completedAt: at, displayAt: at }), isComplete: true };
    case "message.received":
      // The first received message with a time sets `displayAt`; later ones don't move it, but the
      // turn's end does.
      return { ...(displayAt === undefined && at !== undefined && { displayAt: at }) };
    default:
      return undefined;
  }
}

export const getCurrentAssistantMessage = (messages: readonly AgentChatMessage[]): AgentChatMessage | undefined =>
  messages.findLast(({ role }) => role === "assistant");
