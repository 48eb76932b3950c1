import { NOTHING } from "./addresses";
import type { Connection, Session } from "./connection";

export interface Target {
  session: Session;
  id: string;
  closed: Promise<void>;
}
type Kind = "page" | "iframe" | "service_worker" | "background_page";

/** Knows every document that the engine starts, before its first script runs. */
export class Targets {
  readonly #connection: Connection;
  /** Windows that are being opened: each opens on an address that contains its number. */
  readonly #windows = new Map<string, (target: Target) => void>();
  readonly #frames: ((target: Target) => void)[] = [];
  readonly #closed = new Map<string, () => void>();
  #count = 0;
  /** Documents of the helper, by path. */
  readonly #helpers = new Map<string, (target: Target) => void>();

  constructor(connection: Connection) {
    this.#connection = connection;
  }

  async watch(session: Session, kinds: Kind[]): Promise<void> {
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const closed = new Promise<void>((resolve) => this.#closed.set(sessionId, resolve));
      const target = { session: this.#connection.session(sessionId), id: targetInfo.targetId, closed };
      this.#arrived(target, targetInfo.url, targetInfo.type);
    });
    session.on("Target.detachedFromTarget", ({ sessionId }) => {
      this.#connection.drop(sessionId);
      this.#closed.get(sessionId)?.();
      this.#closed.delete(sessionId);
    });
    const filter = kinds.map((type) => ({ type }));
    await session.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter,
    });
  }

  /** Waits for the window that `open` opens on the given address. None of its scripts has run yet. */
  window(open: (address: string) => Promise<unknown>, path = NOTHING): Promise<Target> {
    const address = `${path}?${++this.#count}`;
    return this.#expect(
      (arrived) => this.#windows.set(address, arrived),
      () => open(address),
    );
  }
  /** Waits for a new frame of the hidden document. Frames arrive before they have an address, but in order. */
  frame(open: () => Promise<unknown>): Promise<Target> {
    let place: (target: Target) => void;
    return this.#expect(
      (arrived) => this.#frames.push((place = arrived)),
      () =>
        open().catch((error: unknown) => {
          // The next frame belongs to another call of this function.
          this.#frames.splice(this.#frames.indexOf(place), 1);
          throw error;
        }),
    );
  }
  #expect(enter: (arrived: (target: Target) => void) => void, open: () => Promise<unknown>): Promise<Target> {
    return new Promise((resolve, reject) => {
      enter(resolve);
      open().catch(reject);
    });
  }
  /** A document of the helper, which starts without being held back. */
  helper(path: string): Promise<Target> {
    return new Promise((resolve) => this.#helpers.set(path, resolve));
  }

  /** For the kinds of targets that the engine doesn't report by itself. */
  async attach(kind: Kind): Promise<void> {
    const { browser } = this.#connection;
    const { targetInfos } = await browser.send("Target.getTargets", { filter: [{ type: kind }] });
    for (const { targetId, attached } of targetInfos)
      if (!attached) await browser.send("Target.attachToTarget", { targetId, flatten: true });
  }

  #arrived(target: Target, url: string, type: string): void {
    const { pathname, search, protocol } = new URL(url || "about:blank");
    const window = this.#windows.get(pathname + search);
    this.#windows.delete(pathname + search);
    const expected = type === "iframe" ? this.#frames.shift() : window;
    if (expected) return expected(target);
    void target.session.send("Runtime.runIfWaitingForDebugger").catch(() => {});
    if (protocol === "chrome-extension:") this.#helpers.get(pathname)?.(target);
    // Shortcuts, and clicks with a key held, open ordinary browser windows, which this program doesn't use.
    else if (type === "page" && protocol !== "devtools:")
      void this.#connection.browser.send("Target.closeTarget", { targetId: target.id }).catch(() => {});
  }
}
