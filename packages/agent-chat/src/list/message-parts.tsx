/*
 * Turns a message's parts into elements in their order, collecting neighbouring tool calls into
 * one `ToolGroup`. A part of another kind ends the current run, and a last call after the loop
 * hands over what is left. `AssistantMessageBlock` takes its keys and its Markdown text from here,
 * too.
 */
import { Markdown } from "@velto/ui/components/markdown";
import type { ReactElement } from "react";
import { type AgentChatPart, type AgentToolPart, isTextPart, isToolPart } from "../messages";
import { ToolGroup, type ToolProps } from "./tool-details";

/**
 * A tool call keeps its key wherever it moves, while other parts are known by position alone.
 */
export const partKey = (part: AgentChatPart, index: number): string =>
  isToolPart(part) ? part.toolCallId : `unknown:${index}`;

export const messagePartKey = (messageId: string, part: AgentChatPart, index: number): string =>
  `${messageId}:${partKey(part, index)}`;

interface AgentMessagePartsProps extends Omit<ToolProps, "isSettled"> {
  isUser: boolean;
  isStreaming: boolean;
  /**
   * The one text that may be drawn as growing; -1 if there is none.
   */
  lastTextIndex: number;
  parts: readonly AgentChatPart[];
}

/** A message in its order; tool calls that follow each other stand together. */
export function AgentMessageParts({
  isUser,
  isStreaming,
  lastTextIndex,
  parts,
  ...tools
}: AgentMessagePartsProps): ReactElement[] {
  const elements: ReactElement[] = [];
  let run: AgentToolPart[] = [];
  const endRun = (isSettled: boolean) => {
    const key = `tools:${run.map(({ toolCallId }) => toolCallId).join(":")}`;
    if (run.length > 0) elements.push(<ToolGroup key={key} parts={run} isSettled={isSettled} {...tools} />);
    run = [];
  };
  for (const [index, part] of parts.entries()) {
    if (isToolPart(part)) {
      run.push(part);
      continue;
    }
    // Something follows these calls, so their group is settled even while the message streams.
    endRun(true);
    const isGrowing = isStreaming && index === lastTextIndex;
    elements.push(<AgentMessagePart key={partKey(part, index)} part={part} isUser={isUser} isStreaming={isGrowing} />);
  }
  // Nothing follows the last run, so it stays unsettled until streaming ends.
  endRun(!isStreaming);
  return elements;
}

interface AgentMessagePartProps {
  part: AgentChatPart;
  isUser: boolean;
  isStreaming: boolean;
}

/**
 * Parts other than text draw nothing, though they still split a run of calls.
 */
export function AgentMessagePart({ part, isUser, isStreaming }: AgentMessagePartProps) {
  if (!isTextPart(part)) return null;
  return isUser ? <UserTextPart text={part.text} /> : <AssistantTextPart text={part.text} isStreaming={isStreaming} />;
}

/**
 * Shown as typed, with its line breaks and without Markdown.
 */
export const UserTextPart = ({ text }: { text: string }) => (
  <span className="wrap-anywhere whitespace-pre-wrap">{text}</span>
);

export const AssistantTextPart = ({ text, isStreaming }: { text: string; isStreaming: boolean }) => (
  <Markdown isStreaming={isStreaming}>{text}</Markdown>
);
