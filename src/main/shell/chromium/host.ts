import type { BridgeHost, Off } from "../port";

/** What the adapter puts around the bridge script. It lives in that script's own scope: no page can reach it. */
export interface Ground {
  /** Hands one text to the main process. */
  post(text: string): void;
  args: string[];
  platform: string;
  /** Scheme whose fetches the main process answers, for windows that may use it. */
  chat: string | null;
  /** The main process decides whether the window closes. */
  asksBeforeClosing: boolean;
}
declare const __ground: Ground | undefined;

/** Page to main process. */
export type Upward =
  | { type: "invoke"; id: number; channel: string; input?: unknown }
  | { type: "send"; channel: string; payload?: unknown }
  | { type: "fetch"; id: number; request: ChatRequest }
  | { type: "pull" | "cancel"; id: number; stream: number }
  | { type: "focus" }
  | { type: "link"; url: string }
  | { type: "failed"; message: string };
/** Main process to page. */
export type Downward =
  | { type: "result"; id: number; value?: unknown; error?: string }
  | { type: "message"; channel: string; payload?: unknown };

export interface ChatRequest {
  url: string;
  method: string;
  headers: [string, string][];
  body?: string;
}
export interface ChatResponse {
  status: number;
  statusText: string;
  headers: [string, string][];
  /** Number of the open stream, or null without a body. */
  stream: number | null;
}

/** Key of the function that the main process calls in the page. */
export const RECEIVER = "velto.receive";

export const runsInChromium = (): boolean => typeof __ground !== "undefined";

export function chromiumHost(): BridgeHost {
  if (typeof __ground === "undefined") throw new Error("The bridge script runs outside a window.");
  const ground = __ground;
  // Kept here, so that no page script can listen in by replacing them later.
  const { parse, stringify } = JSON;
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  let last = 0;

  const post = (message: Upward): void => ground.post(stringify(message));
  const ask = (message: (id: number) => Upward): Promise<unknown> =>
    new Promise((resolve, reject) => {
      const id = ++last;
      waiting.set(id, { resolve, reject });
      post(message(id));
    });

  const receive = (text: string): void => {
    const message = parse(text) as Downward;
    if (message.type === "message") {
      for (const listener of [...(listeners.get(message.channel) ?? [])]) listener(message.payload);
      return;
    }
    const call = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error === undefined) call?.resolve(message.value);
    else call?.reject(new Error(message.error));
  };
  Object.defineProperty(globalThis, Symbol.for(RECEIVER), { value: receive });

  addEventListener("focus", (event) => event.isTrusted && post({ type: "focus" }));
  // The engine would hand mail links to the system as they are; the main process looks at them first.
  addEventListener("click", (event) => {
    const link = event.target instanceof Element ? event.target.closest("a") : null;
    if (event.defaultPrevented || !link || !/^(mailto|tel|sms):$/.test(link.protocol)) return;
    event.preventDefault();
    post({ type: "link", url: link.href });
  });
  if (ground.asksBeforeClosing) addEventListener("beforeunload", (event) => event.preventDefault());
  if (ground.chat) wrapFetch(`${ground.chat}:`, ask);

  return {
    args: ground.args,
    platform: ground.platform,
    publish: (name, object) =>
      void Object.defineProperty(globalThis, name, { value: Object.freeze(object), enumerable: true }),
    invoke: (channel, input) => ask((id) => ({ type: "invoke", id, channel, input })),
    send: (channel, payload) => post({ type: "send", channel, payload }),
    on(channel, listener): Off {
      const entry = (payload: unknown): void => listener(payload);
      const set = listeners.get(channel) ?? new Set();
      listeners.set(channel, set.add(entry));
      return () => void set.delete(entry);
    },
  };
}

/** Chromium fails fetches of unknown schemes before anyone could answer them, so they go over the bridge instead. */
function wrapFetch(scheme: string, ask: (message: (id: number) => Upward) => Promise<unknown>): void {
  const original = globalThis.fetch;
  globalThis.fetch = async (input, init) => {
    const url = input instanceof Request ? input.url : String(input);
    if (!url.startsWith(scheme)) return original(input, init);
    const source = new Request(input, init);
    const { signal } = source;
    signal.throwIfAborted();
    const hasBody = source.method !== "GET" && source.method !== "HEAD";
    const body = hasBody ? await source.text() : "";
    const request = { url, method: source.method, headers: [...source.headers], ...(body && { body }) };
    let number = 0;
    const answer = ask((id) => ({ type: "fetch", id: (number = id), request })) as Promise<ChatResponse>;
    const cancel = (): void => void ask((id) => ({ type: "cancel", id, stream: number }));
    const aborted = new Promise<never>((_, reject) =>
      signal.addEventListener(
        "abort",
        () => {
          cancel();
          reject(signal.reason as Error);
        },
        { once: true },
      ),
    );
    aborted.catch(() => {});
    const { stream, ...head } = await Promise.race([answer, aborted]).catch((error: unknown) => {
      throw signal.aborted ? error : new TypeError("Failed to fetch");
    });
    if (stream === null) return new Response(null, head);
    const chunks = new ReadableStream<Uint8Array>({
      async pull(controller) {
        const chunk = (await Promise.race([ask((id) => ({ type: "pull", id, stream })), aborted])) as string | null;
        if (chunk === null) controller.close();
        else controller.enqueue(Uint8Array.from(atob(chunk), (letter) => letter.charCodeAt(0)));
      },
      cancel,
    });
    return new Response(chunks, head);
  };
}
