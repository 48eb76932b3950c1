import { Client, type ClientOptions } from "@velto/agent-chat/client";
import type { AgentChatOptions } from "@velto/agent-chat/agent-chat";
import { type AgentChatResult, useAgent } from "@velto/agent-chat/use-agent";

/** The desktop program answers here, with a token that no page ever sees. */
export const RYN_ORIGIN = "velto-ryn://api";

export const useRynAgent = <Data>(options: Omit<AgentChatOptions<Data>, "host">): AgentChatResult<Data> =>
  useAgent({ ...options, host: RYN_ORIGIN });

export class RynClient extends Client {
  constructor(options: Partial<ClientOptions> = {}) {
    super({ ...options, host: RYN_ORIGIN, redirect: "error" });
  }
}

export const rynClient = new RynClient();
