import type { AgentChatEvent, AgentInputRequest, AgentInputResponse } from "./events";

export type AgentToolState =
  | "input-streaming"
  | "input-available"
  | "approval-requested"
  | "approval-responded"
  | "output-available"
  | "output-error"
  | "output-denied";

export interface AgentToolPart {
  type: "dynamic-tool";
  toolCallId: string;
  toolName: string;
  state: AgentToolState;
  input?: unknown;
  /** The arguments as far as they have come. */
  inputText?: string;
  output?: unknown;
  /** The output isn't the last one. */
  partial?: boolean;
  errorText?: string;
  label?: string;
  toolMetadata?: {
    ryn?: { name?: string; inputRequest?: AgentInputRequest; inputResponse?: Omit<AgentInputResponse, "requestId"> };
  };
}

export interface AgentTextPart {
  type: "text" | "reasoning";
  text: string;
  state?: "streaming" | "done";
  /** Counts the texts of one message. */
  partIndex?: number;
}

export type AgentChatPart = AgentTextPart | AgentToolPart | { type: "step-start" | "authorization" | "file" };

type EventOf<Type> = Extract<AgentChatEvent, { type: Type }>;

export interface CompactionNotice {
  state: "compacting" | "compacted";
  requested?: EventOf<"compaction.requested">;
  completed?: EventOf<"compaction.completed">;
}

export interface AgentChatMessage {
  id: string;
  role: "user" | "assistant" | "system";
  parts: AgentChatPart[];
  metadata?: {
    turnId?: string;
    status?: string;
    /** Shown before the agent has confirmed it. */
    optimistic?: boolean;
    compaction?: CompactionNotice;
  };
}

export const isToolPart = (part: AgentChatPart): part is AgentToolPart => part.type === "dynamic-tool";
export const isTextPart = (part: AgentChatPart): part is AgentTextPart & { type: "text" } => part.type === "text";

/** The words of a message, without what tools did. */
export const messageText = ({ parts }: Pick<AgentChatMessage, "parts">): string =>
  parts.map((part) => (isTextPart(part) ? part.text : "")).join("");
