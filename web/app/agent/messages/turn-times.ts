import type { AgentChatEvent } from "@velto/agent-chat/events";

export interface TurnTimes {
  startedAt?: string;
  endedAt?: string;
}

export function getTurnTimestamps(events: readonly AgentChatEvent[]): ReadonlyMap<string, TurnTimes> {
  const turns = new Map<string, TurnTimes>();
  for (const { type, data, meta } of events) {
    const isEnd = type === "turn.completed" || type === "turn.cancelled" || type === "turn.failed";
    if (!isEnd && type !== "turn.started") continue;
    turns.set(data.turnId, { ...turns.get(data.turnId), [isEnd ? "endedAt" : "startedAt"]: meta.at });
  }
  return turns;
}

interface Elapsed extends TurnTimes {
  hasEnded: boolean;
  now: number;
}

export function formatElapsedTime({ startedAt, endedAt, hasEnded, now }: Elapsed): string {
  const word = hasEnded ? "Worked" : "Working";
  if (!startedAt || (hasEnded && !endedAt)) return word;
  const end = hasEnded && endedAt ? Date.parse(endedAt) : now;
  const seconds = Math.max(0, Math.floor((end - Date.parse(startedAt)) / 1000));
  return `${word} for ${Math.floor(seconds / 60)}m ${seconds % 60}s`;
}
