import { Emitter } from "./emitter";
import type {
  AppEvents,
  ChatHandler,
  Message,
  MessageBox,
  NavigationRule,
  NetworkRequest,
  Off,
  Page,
  PageEvents,
  PageSource,
  PermissionRule,
  Rect,
  Shell,
  Window,
  WindowEvents,
  WindowOptions,
} from "./port";

/** What crosses the bridge is JSON, so a test notices values that a real page would never receive. */
const crossing = (value: unknown): unknown => (value === undefined ? undefined : JSON.parse(JSON.stringify(value)));

export class FakePage extends Emitter<PageEvents> implements Page {
  /** Everything the main process sent to this page's bridge. */
  readonly sent: { channel: string; payload: unknown }[] = [];
  readonly loads: string[] = [];
  /** Replace it to let a load fail or hang. */
  onLoad: (url: string) => Promise<void> = async () => {};
  #url = "";
  #state: "alive" | "crashed" | "destroyed" = "alive";
  #rules = new Set<NavigationRule>();

  url(): string {
    return this.#state === "destroyed" ? "" : this.#url;
  }
  gone(): boolean {
    return this.#state !== "alive";
  }
  async load(url: string): Promise<void> {
    if (this.#state === "destroyed") throw new Error("The page is gone.");
    this.#state = "alive";
    this.#url = url;
    this.loads.push(url);
    await this.onLoad(url);
  }
  send(channel: string, payload?: unknown): void {
    if (this.gone()) return;
    this.sent.push({ channel, payload: crossing(payload) });
  }
  guard(rule: NavigationRule): Off {
    this.#rules.add(rule);
    return () => void this.#rules.delete(rule);
  }

  /** The payloads sent on one channel, in order. */
  received(channel: string): unknown[] {
    return this.sent.filter((message) => message.channel === channel).map((message) => message.payload);
  }
  /** The page follows a link; false when that was refused. */
  navigate(url: string, topLevel = true): boolean {
    const refusing = [...this.#rules].find((rule) => !rule.allow(url, topLevel));
    if (refusing && topLevel) refusing.refused(url, "navigation");
    if (!refusing && topLevel) this.#url = url;
    return !refusing;
  }
  /** The page asks for a window of its own, which no page ever gets. */
  openWindow(url: string): void {
    for (const rule of this.#rules) rule.refused(url, "new-window");
  }
  crash(reason = "crashed"): void {
    this.#state = "crashed";
    this.emit("process-gone", reason);
  }
  destroy(): void {
    if (this.#state === "destroyed") return;
    this.#state = "destroyed";
    this.emit("destroyed");
  }
}

export class FakeWindow extends Emitter<WindowEvents> implements Window {
  readonly page = new FakePage();
  readonly options: WindowOptions;
  /** What was asked of the window, in order: "show", "showInactive", "focus", "hide", "destroy". */
  readonly calls: string[] = [];
  #visible = false;
  #destroyed = false;

  constructor(options: WindowOptions) {
    super();
    this.options = options;
  }
  show(): void {
    this.calls.push("show");
    this.#visible = true;
  }
  showInactive(): void {
    this.calls.push("showInactive");
    this.#visible = true;
  }
  focus(): void {
    this.calls.push("focus");
    this.emit("focus");
  }
  hide(): void {
    this.calls.push("hide");
    this.#visible = false;
  }
  visible(): boolean {
    return this.#visible && !this.#destroyed;
  }
  destroyed(): boolean {
    return this.#destroyed;
  }
  destroy(): void {
    if (this.#destroyed) return;
    this.calls.push("destroy");
    this.#destroyed = true;
    this.page.destroy();
    this.emit("closed");
  }

  /** The user closes the window; false when the program refused. */
  close(): boolean {
    let refused = false;
    this.emit("close-request", () => (refused = true));
    if (!refused) this.destroy();
    return !refused;
  }
}

/** A platform in memory for the services' tests: it records everything, and the test plays the user and the pages. */
export class FakeShell extends Emitter<AppEvents> implements Shell {
  platform: NodeJS.Platform = "linux";
  packaged = false;
  dataFolder = "";
  pages: PageSource = { origin: "http://velto.localhost" };

  readonly windows: FakeWindow[] = [];
  readonly features: string[] = [];
  readonly errors: { title: string; text: string }[] = [];
  readonly boxes: MessageBox[] = [];
  readonly links: string[] = [];
  readonly badges: string[] = [];
  /** How often the cache was emptied. */
  emptied = 0;
  readonly handlers = new Map<string, (message: Message, input: unknown) => Promise<unknown>>();
  /** False plays a second start. */
  lockFree = true;
  /** Returns the index of the button that the user presses; may wait. */
  answer: (box: MessageBox) => number | Promise<number> = (box) => box.cancelId ?? 0;
  display: Rect = { x: 0, y: 0, width: 1600, height: 1000 };
  microphone = { status: () => "granted", ask: async () => true };
  registered: { link: string; chat: string; handler?: string } | null = null;
  trayMenu: { show: () => void; quit: () => void } | null = null;
  exitCode: number | null = null;
  chatHandler: ChatHandler | null = null;
  permissionRule: PermissionRule | null = null;
  #started = false;
  #listeners = new Emitter<Record<string, [Message, unknown]>>();

  constructor(settings: Partial<Pick<FakeShell, "platform" | "packaged" | "dataFolder" | "pages" | "lockFree">> = {}) {
    super();
    Object.assign(this, settings);
  }

  enableFeature(name: string): void {
    this.features.push(name);
  }
  async lock(): Promise<boolean> {
    return this.lockFree;
  }
  schemes(link: string, chat: string): void {
    this.registered = { link, chat };
  }
  linkHandler(scheme: string): boolean {
    if (this.registered) this.registered.handler = scheme;
    return true;
  }
  errorBox(title: string, text: string): void {
    this.errors.push({ title, text });
  }
  async start(): Promise<void> {
    this.#started = true;
  }
  started(): boolean {
    return this.#started;
  }
  exit(code: number): void {
    this.exitCode ??= code;
  }
  fetch(url: URL, request: NetworkRequest): Promise<Response> {
    return fetch(url, { ...request, redirect: "manual" });
  }
  open(options: WindowOptions): FakeWindow {
    const window = new FakeWindow(options);
    this.windows.push(window);
    return window;
  }
  handle(channel: string, operation: (message: Message, input: unknown) => Promise<unknown>): Off {
    if (this.handlers.has(channel)) throw new Error(`"${channel}" has a handler already.`);
    this.handlers.set(channel, operation);
    return () => {
      if (this.handlers.get(channel) === operation) this.handlers.delete(channel);
    };
  }
  listen(channel: string, listener: (message: Message, payload: unknown) => void): Off {
    return this.#listeners.on(channel, listener);
  }
  chat(handler: ChatHandler): Off {
    this.chatHandler = handler;
    return () => void (this.chatHandler = null);
  }
  permissions(rule: PermissionRule): Off {
    this.permissionRule = rule;
    return () => void (this.permissionRule = null);
  }
  async messageBox(box: MessageBox): Promise<number> {
    this.boxes.push(box);
    return this.answer(box);
  }
  tray(show: () => void, quit: () => void): Off {
    this.trayMenu = { show, quit };
    return () => void (this.trayMenu = null);
  }
  badge(text: string): void {
    this.badges.push(text);
  }
  async emptyCache(): Promise<void> {
    this.emptied += 1;
  }
  workArea(): Rect {
    return this.display;
  }
  async isUsed(): Promise<boolean> {
    return false;
  }
  async openExternal(url: string): Promise<void> {
    this.links.push(url);
  }
  async pictures(): Promise<string[]> {
    return [];
  }
  debugAddress(): string | null {
    return null;
  }

  /** The windows of one kind that still exist. */
  alive(kind: WindowOptions["kind"]): FakeWindow[] {
    return this.windows.filter((window) => window.options.kind === kind && !window.destroyed());
  }
  /** A page calls the main process; by default from its own top-level document. */
  async invoke(page: FakePage, channel: string, input?: unknown, frame = topFrame(page)): Promise<unknown> {
    const operation = this.handlers.get(channel);
    if (!operation) throw new Error(`No handler for "${channel}".`);
    return crossing(await operation({ page, frame }, crossing(input)));
  }
  /** A page sends a one-way message. */
  post(page: FakePage, channel: string, payload?: unknown, frame = topFrame(page)): void {
    this.#listeners.emit(channel, { page, frame }, crossing(payload));
  }
}

const topFrame = (page: FakePage): Message["frame"] => ({ url: page.url(), main: true });
