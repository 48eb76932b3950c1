import type { ComponentType, ReactNode } from "react";
import type { AgentChatMessage, AgentToolPart } from "../messages";

export type ActivityIcon = ComponentType<{ className?: string }>;

interface Copy {
  /** For one call. */
  singular: string;
  plural: string;
}

/** What a tool does, while it runs and after. */
export interface ToolActionDefinition {
  active: Copy;
  completed: Copy;
  icon: ActivityIcon;
}

/** The same for one particular call. */
export interface ToolActivity {
  key: string;
  activeText: string;
  completedText: string;
  icon?: ActivityIcon;
}

/** What a host knows about its agent's tools. */
export interface AgentChatCapabilities {
  /** Its calls carry the agent's plan. */
  planToolName?: string;
  toolActions?: ReadonlyMap<string, ToolActionDefinition>;
  fallbackToolAction?: (toolName: string) => ToolActionDefinition | undefined;
  /** Comes before the two above. */
  resolveToolActivity?: (part: AgentToolPart) => ToolActivity | undefined;
  /** Shows a call's details at once. */
  shouldOpenTool?: (part: AgentToolPart) => boolean;
  renderToolResult?: (part: AgentToolPart) => ReactNode;
  enhanceMessage?: (message: AgentChatMessage) => AgentChatMessage;
  onMessageCopied?: (message: AgentChatMessage) => unknown;
  /** Without these two their buttons aren't there. */
  onEditMessage?: (message: AgentChatMessage) => void;
  onContinueInNewChat?: (message: AgentChatMessage) => void;
}

export const DEFAULT_AGENT_CHAT_CAPABILITIES: AgentChatCapabilities = { planToolName: "todo" };
