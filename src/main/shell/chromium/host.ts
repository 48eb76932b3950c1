import type { BridgeHost, Off } from "../port";

/** What the adapter provides to the bridge script. It lives in that script's own scope, which no page can reach. */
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
  | { type: "pull"; id: number; stream: number }
  | { type: "cancel"; stream: number }
  | { type: "focus" }
  /** The page says that closing it now would lose something. */
  | { type: "unsaved" }
  | { type: "link"; url: string }
  /** Only the bridge script itself knows the key. */
  | { type: "failed"; key: string; message: string };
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

/**
 * Messages are put together as text: serialised as a whole, they would use any `toJSON` that the page has defined, and
 * the page could speak in the bridge's place. This way a page only decides how its own values are written.
 */
interface Line {
  post: (type: Upward["type"], members?: string) => void;
  ask: (type: Upward["type"], members: string) => { id: number; answer: Promise<unknown> };
  /** Undefined for a value that JSON can't hold. */
  member: (name: string, value: unknown) => string;
}

export const runsInChromium = (): boolean => typeof __ground !== "undefined";

export function chromiumHost(): BridgeHost {
  if (typeof __ground === "undefined") throw new Error("The bridge script runs outside a window.");
  const ground = __ground;
  // Copies, taken before the page's scripts run: a page that replaced these functions could read the messages.
  const { parse, stringify } = JSON;
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  let last = 0;

  const line: Line = {
    post: (type, members = "") => ground.post(`{"type":"${type}"${members}}`),
    ask(type, members) {
      const id = ++last;
      const answer = new Promise<unknown>((resolve, reject) => waiting.set(id, { resolve, reject }));
      line.post(type, `,"id":${id}${members}`);
      return { id, answer };
    },
    member(name, value) {
      const text = stringify(value) as string | undefined;
      return typeof text === "string" ? `,"${name}":${text}` : "";
    },
  };
  const { post, ask, member } = line;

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

  addEventListener("focus", (event) => event.isTrusted && post("focus"));
  // The engine would pass mail links to the system unchecked; the main process checks them first.
  addEventListener("click", (event) => {
    const link = event.target instanceof Element ? event.target.closest("a") : null;
    if (event.defaultPrevented || !link || !/^(mailto|tel|sms):$/.test(link.protocol)) return;
    event.preventDefault();
    post("link", member("url", link.href));
  });
  if (ground.asksBeforeClosing)
    addEventListener("beforeunload", (event) => {
      event.preventDefault();
      // This is the first listener, so any later call comes from the page.
      Object.defineProperty(event, "preventDefault", { value: () => post("unsaved") });
    });
  if (ground.chat) wrapFetch(`${ground.chat}:`, line);

  return {
    args: ground.args,
    platform: ground.platform,
    publish: (name, object) =>
      void Object.defineProperty(globalThis, name, { value: Object.freeze(object), enumerable: true }),
    invoke: (channel, input) => ask("invoke", member("channel", channel) + member("input", input)).answer,
    send: (channel, payload) => post("send", member("channel", channel) + member("payload", payload)),
    on(channel, listener): Off {
      const entry = (payload: unknown): void => listener(payload);
      const set = listeners.get(channel) ?? new Set();
      listeners.set(channel, set.add(entry));
      return () => void set.delete(entry);
    },
  };
}

/** Chromium fails fetches of unknown schemes at once, so they are sent over the bridge instead. */
function wrapFetch(scheme: string, { post, ask, member }: Line): void {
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
    const { id, answer } = ask("fetch", member("request", request));
    const cancel = (): void => post("cancel", `,"stream":${id}`);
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
    const { stream, ...head } = await Promise.race([answer as Promise<ChatResponse>, aborted]).catch(
      (error: unknown) => {
        throw signal.aborted ? error : new TypeError("Failed to fetch");
      },
    );
    if (stream === null) return new Response(null, head);
    const chunks = new ReadableStream<Uint8Array>({
      async pull(controller) {
        const pulled = ask("pull", `,"stream":${stream}`).answer as Promise<string | null>;
        const chunk = await Promise.race([pulled, aborted]);
        if (chunk === null) controller.close();
        else controller.enqueue(Uint8Array.from(atob(chunk), (letter) => letter.charCodeAt(0)));
      },
      cancel,
    });
    return new Response(chunks, head);
  };
}
