import type { AgentChatEvent, AgentInputRequest, Compaction } from "@velto/agent-chat/events";
import type { ModelMessage } from "@velto/ai/model";
import type { Backend } from "../backend";
import type { Plan } from "./tools/tool";

/** Whose session it is, in the words of the sign-in service. */
export interface Owner {
  userId: string;
  organizationId: string;
}

/**
 * A call that waits for the member. The plan is made before the question, so that exactly what the member approves is
 * run.
 */
export interface OpenRequest {
  toolCallId: string;
  toolName: string;
  /** What the model gave, to see later whether it still comes to the same. */
  input?: Record<string, unknown>;
  request: AgentInputRequest;
  plan?: Plan;
}

/** Everything that a session must know to go on after a restart. Never changed, only replaced. */
export interface Context {
  messages: ModelMessage[];
  turn?: {
    turnId: string;
    stepIndex: number;
    requests: OpenRequest[];
    /** What the member has approved is being carried out. */
    isChanging?: boolean;
    /** How often the conversation was summed up during this turn. */
    summaries?: number;
    modelId?: string;
    reasoning?: string;
    /** Where the member is. */
    timeZone?: string;
    /** Who the member is, in words for the model. */
    asker?: string;
  };
  /** The message that began the latest turn: a repeat of it begins no other one. */
  latest?: { clientMessageId: string; turnId: string };
  compactions: number;
  compacting?: Compaction;
}

export type Status = "idle" | "running" | "waiting";

export interface StoredState {
  status: Status;
  context: Context;
}

export interface SessionStore {
  open(owner: Owner, sessionId: string, context: Context): Promise<void>;
  /** Null when there is no such session, or when it belongs to another member. */
  read(owner: Owner, sessionId: string): Promise<(StoredState & { nextIndex: number }) | null>;
  events(sessionId: string, from: number): Promise<AgentChatEvent[]>;
  append(
    sessionId: string,
    batch: { from: number; events: AgentChatEvent[]; state?: StoredState | undefined },
  ): Promise<void>;
}

const PAGE = 1000;

export const sessionStore = (backend: Backend): SessionStore => ({
  async open(owner, sessionId, context) {
    await backend.mutation("agentSessions:open", { ...owner, sessionId, context });
  },
  read: (owner, sessionId) =>
    backend.query("agentSessions:read", { ...owner, sessionId }) as ReturnType<SessionStore["read"]>,
  events: (sessionId, from) =>
    backend.query("agentSessions:events", { sessionId, from, count: PAGE }) as Promise<AgentChatEvent[]>,
  async append(sessionId, batch) {
    await backend.mutation("agentSessions:append", { sessionId, ...batch });
  },
});
