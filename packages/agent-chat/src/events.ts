/** What the agent asks of the member in the middle of a turn. */
export interface AgentInputRequest {
  requestId: string;
  prompt: string;
  options?: { id: string; label: string; style?: string }[];
  /** A typed answer will do as well. */
  allowFreeform?: boolean;
  /** "approval" when a change waits for consent, "text" when only typed words can answer. */
  display?: string;
}

export interface AgentInputResponse {
  requestId: string;
  optionId?: string;
  text?: string;
}

export interface AgentToolCall {
  toolCallId: string;
  toolName: string;
  input: unknown;
}

type Presentation = Record<string, { label: string }>;

interface OfTurn {
  turnId: string;
}

interface Spoken extends OfTurn {
  messageId: string;
  /** Counts the texts of one message. */
  partIndex: number;
  text: string;
  /** The text is complete. */
  done?: boolean;
}

export interface Compaction extends OfTurn {
  sessionId: string;
  stepIndex: number;
  modelId: string;
  sequence: number;
}

interface EventData {
  "turn.started": OfTurn;
  "turn.completed": OfTurn;
  "turn.cancelled": OfTurn;
  "turn.failed": OfTurn & { message: string };
  "message.received": OfTurn & { messageId: string; clientMessageId: string; text: string };
  "step.started": OfTurn & { stepIndex: number };
  "step.completed": OfTurn & { stepIndex: number };
  "text.delta": Spoken;
  "reasoning.delta": Spoken;
  "actions.requested": OfTurn & { messageId: string; calls: AgentToolCall[]; presentation?: Presentation };
  "action.partial": OfTurn & { toolCallId: string; output: unknown; presentation?: Presentation };
  "action.result": OfTurn & {
    toolCallId: string;
    output?: unknown;
    error?: string;
    /** The member didn't let it happen. */
    denied?: boolean;
    presentation?: Presentation;
  };
  "input.requested": OfTurn & { toolCallId: string; request: AgentInputRequest };
  "input.answered": OfTurn & { toolCallId: string; response: AgentInputResponse };
  "compaction.requested": Compaction;
  "compaction.completed": Compaction;
}

export type AgentEventType = keyof EventData;

export interface AgentEventMeta {
  /** Unlike that of any other event. */
  id?: string;
  /** When it happened. */
  at?: string;
  deliveryIds?: string[];
}

/** What happened, before it has its place in the session. */
export type AgentHappening = { [Type in AgentEventType]: { type: Type; data: EventData[Type] } }[AgentEventType];

/** An event of an agent's session, as it is sent, stored and played back. */
export type AgentChatEvent = AgentHappening & {
  /** Its place in the session. */
  index: number;
  meta: AgentEventMeta;
};

export const LONGEST_MESSAGE = 8000;

/** In Unicode code points: most emoji are one. */
export const getMessageLength = (text: string): number => Array.from(text).length;
