import { useEffect, useState, useSyncExternalStore } from "react";
import { AgentChat, type AgentChatOptions, type AgentChatState } from "./agent-chat";

export type AgentChatResult<Data> = AgentChatState<Data> &
  Pick<AgentChat<Data>, "send" | "respond" | "stop" | "follow">;

/**
 * One chat with the agent. Host, reducer, session and stored events are read on the first render only; give the
 * component another key for another chat.
 */
export function useAgent<Data>(options: AgentChatOptions<Data>): AgentChatResult<Data> {
  const [chat] = useState(() => new AgentChat(options));
  useEffect(() => chat.hear(options));
  useEffect(() => chat.connect(), [chat]);
  const { prewarm = false } = options;
  useEffect(() => {
    if (prewarm) chat.prewarm();
  }, [chat, prewarm]);
  const state = useSyncExternalStore(chat.subscribe, chat.getState);
  return { ...state, send: chat.send, respond: chat.respond, stop: chat.stop, follow: chat.follow };
}
