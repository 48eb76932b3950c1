import type { AgentInputResponse } from "../events";

export interface ClientOptions {
  /** As in `https://agent.example`. */
  host: string;
  redirect?: RequestRedirect;
}

/** The service has refused, with a sentence for the member. */
export class AgentRequestError extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }

  /** Whether the same request may succeed later. */
  get isPassing(): boolean {
    return this.status >= 500;
  }
}

/** Where a message is written. */
export interface MessageSetting {
  /** Of the loan whose page is open. */
  loanKey?: string | undefined;
}

type Answer<Status extends string> = Promise<{ status: Status }>;

/** Direct calls to the agent's sessions. */
export class Client {
  readonly #options: ClientOptions;

  constructor(options: ClientOptions) {
    this.#options = options;
  }

  readonly sessions = {
    create: () => this.#post<{ sessionId: string }>(""),
    attach: (sessionId: string) => {
      const post = <Result>(path: string, body?: object) => this.#post<Result>(`/${sessionId}${path}`, body);
      return {
        send: async (text: string, clientMessageId: string, { loanKey }: MessageSetting = {}) => {
          const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
          const result = await post<{ turnId: string }>("", { text, clientMessageId, timeZone, loanKey });
          announce(sessionId);
          return result;
        },
        respond: (response: AgentInputResponse) => post<{ turnId: string }>("", { response }),
        cancel: (): Answer<"cancelled" | "idle"> => post("/cancel"),
        compact: async (): Answer<"accepted" | "nothing_to_compact"> => {
          const result = await post<Awaited<Answer<"accepted" | "nothing_to_compact">>>("/compact");
          if (result.status === "accepted") announce(sessionId);
          return result;
        },
        stream: (startIndex: number, signal: AbortSignal) =>
          this.#ask(`/${sessionId}/stream?startIndex=${startIndex}&includeTailIndex=1&streamControlVersion=1`, {
            signal,
          }),
      };
    },
  };

  async #post<Result>(path: string, body: object = {}): Promise<Result> {
    const response = await this.#ask(path, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify(body),
    });
    return (await response.json()) as Result;
  }

  async #ask(path: string, request: RequestInit): Promise<Response> {
    const { host, redirect = "follow" } = this.#options;
    const response = await fetch(`${host}/ryn/v1/session${path}`, { ...request, redirect });
    if (response.ok) return response;
    const answer = (await response.json().catch(() => ({}))) as { error?: { message?: string } };
    throw new AgentRequestError(response.status, answer.error?.message ?? "The agent can't be reached. Try again.");
  }
}

const activity = new EventTarget();

/** Chats hold no stream open while the agent is idle. */
const announce = (sessionId: string) => activity.dispatchEvent(new Event(sessionId));

/** Calls back when something begins in the session, also when another page has caused it. */
export function onActivity(sessionId: string, hear: () => void): () => void {
  activity.addEventListener(sessionId, hear);
  return () => activity.removeEventListener(sessionId, hear);
}
