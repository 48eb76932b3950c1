import { mkdirSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import {
  type IpcMainEvent,
  type IpcMainInvokeEvent,
  type Session,
  BrowserWindow,
  Menu,
  Tray,
  app,
  autoUpdater,
  dialog,
  ipcMain,
  nativeImage,
  powerMonitor,
  protocol,
  screen,
  session,
  shell,
  systemPreferences,
} from "electron";
import { ENGINE_SWITCHES, tellsOfUse } from "../../machine";
import { Emitter } from "../emitter";
import type {
  AppEvents,
  ChatHandler,
  Message,
  MessageBox,
  NetworkRequest,
  Off,
  PageSource,
  PermissionRule,
  Rect,
  Shell,
  Window,
  WindowOptions,
} from "../port";
import { setApplicationMenu } from "./application-menu";
import { offerContextMenu } from "./context-menu";
import { fetchAsSystem } from "./fetch";
import { APP_PARTITION, lookOf } from "./looks";
import { PAGES_ORIGIN, PAGES_SCHEME, servePages } from "./pages";
import { ElectronWindow } from "./window";

interface ElectronSettings {
  /** Folder of the built pages. */
  pages: string;
  /** Address of a development server; a packaged program ignores it. */
  development?: string;
  /** Built bridge scripts. */
  bridges: { page: string; audio: string };
  /** Folder of the icons. */
  resources: string;
  /** Used instead of the platform's own folder for this program. */
  dataFolder?: string;
}

export class ElectronShell extends Emitter<AppEvents> implements Shell {
  readonly platform = process.platform;
  readonly packaged = app.isPackaged;
  readonly dataFolder: string;
  readonly pages: PageSource;
  readonly microphone = {
    status: () => systemPreferences.getMediaAccessStatus("microphone"),
    ask: () => systemPreferences.askForMediaAccess("microphone"),
  };

  readonly #settings: ElectronSettings;
  readonly #windows = new Map<number, ElectronWindow>();
  #chatScheme = "";
  #leaving = false;

  constructor(settings: ElectronSettings) {
    super();
    this.#settings = settings;
    if (settings.dataFolder) {
      const folder = resolve(settings.dataFolder);
      // The platform refuses a folder that doesn't exist yet.
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      app.setPath("userData", folder);
    }
    this.dataFolder = app.getPath("userData");
    for (const [name, value] of Object.entries(ENGINE_SWITCHES)) app.commandLine.appendSwitch(name, value);
    const development = this.packaged ? undefined : settings.development;
    this.pages = development ? { origin: new URL(development).origin } : { origin: PAGES_ORIGIN };

    app.on("before-quit", (event) => {
      if (this.#leaving) return;
      event.preventDefault();
      this.emit("quit-request");
    });
    // The installer of an update quits the program itself, after everything else has ended.
    autoUpdater.on("before-quit-for-update", () => (this.#leaving = true));
    // Without a network, calls between programs of this machine have no other address to meet at.
    app.commandLine.appendSwitch("allow-loopback-in-peer-connection");
    // Without a listener the program would end with its last window, and signing out closes all of them.
    app.on("window-all-closed", () => {});
    app.on("second-instance", (_, args) => this.emit("second-start", args.slice(1)));
    app.on("open-url", (event, url) => {
      event.preventDefault();
      this.emit("open-url", url);
    });
    app.on("activate", () => this.emit("activate"));
    app.on("web-contents-created", (_, contents) => {
      contents.setWindowOpenHandler(() => ({ action: "deny" }));
      contents.on("will-attach-webview", (event) => event.preventDefault());
    });
    process.on("disconnect", () => this.emit("shutdown"));
  }

  enableFeature(name: string): void {
    const known = app.commandLine.getSwitchValue("enable-features").split(",").filter(Boolean);
    app.commandLine.removeSwitch("enable-features");
    app.commandLine.appendSwitch("enable-features", [...new Set([...known, name])].join(","));
  }
  async lock(): Promise<boolean> {
    return app.requestSingleInstanceLock();
  }
  schemes(link: string, chat: string): void {
    this.#chatScheme = chat;
    // Windows shows the notifications of a program only under the name that its shortcut carries.
    if (this.platform === "win32") app.setAppUserModelId(link);
    protocol.registerSchemesAsPrivileged([
      PAGES_SCHEME,
      { scheme: link, privileges: { secure: true } },
      {
        scheme: chat,
        privileges: { standard: true, secure: true, corsEnabled: true, stream: true, supportFetchAPI: true },
      },
    ]);
  }
  linkHandler(scheme: string): boolean {
    const [, script] = process.argv;
    // When the program is started from its sources, the system also has to be told which script to run.
    if (process.defaultApp && script)
      return app.setAsDefaultProtocolClient(scheme, process.execPath, [resolve(script)]);
    return app.setAsDefaultProtocolClient(scheme);
  }
  errorBox(title: string, text: string): void {
    dialog.showErrorBox(title, text);
  }
  async start(): Promise<void> {
    await app.whenReady();
    setApplicationMenu(this.platform);
    powerMonitor.on("resume", () => this.emit("resume"));
    powerMonitor.on("shutdown", this.#leaveFirst);
    // Only now, because the platform adds its own listeners while it starts, which treat a signal like any other quit.
    for (const signal of ["SIGTERM", "SIGHUP"]) process.on(signal, () => this.emit("shutdown"));
    // Without handlers the platform grants whatever a page asks.
    this.#refuseAll();
    for (const each of this.#sessions()) servePages(each.protocol, this.#settings.pages);
  }
  started(): boolean {
    return app.isReady();
  }
  exit(code: number): void {
    this.#leaving = true;
    app.exit(code);
  }
  fetch(url: URL, request: NetworkRequest): Promise<Response> {
    return fetchAsSystem(url, request);
  }

  open({ kind, title, bounds, min, args }: WindowOptions): Window {
    const audio = kind === "audio";
    const window = new BrowserWindow({
      ...lookOf(kind, this.platform, join(this.#settings.resources, "icon.png")),
      ...bounds,
      ...(min && { minWidth: min.width, minHeight: min.height }),
      title,
      show: false,
      webPreferences: {
        preload: audio ? this.#settings.bridges.audio : this.#settings.bridges.page,
        additionalArguments: args,
        ...((kind === "app" || kind === "sign-in") && { partition: APP_PARTITION }),
        ...(audio && { autoplayPolicy: "no-user-gesture-required", backgroundThrottling: false }),
        spellcheck: !audio,
        contextIsolation: true,
        sandbox: true,
        webSecurity: true,
        allowRunningInsecureContent: false,
        nodeIntegration: false,
        nodeIntegrationInSubFrames: false,
        nodeIntegrationInWorker: false,
        navigateOnDragDrop: false,
        safeDialogs: true,
        webviewTag: false,
      },
    });
    if (kind === "call") {
      window.setAlwaysOnTop(true, "floating");
      // A panel stays above full-screen programs anyway. Changing the program's own type for it would hide all windows
      // for a moment at each call.
      window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true, skipTransformProcessType: true });
    }
    if (!audio) offerContextMenu(window.webContents);
    // Windows reports the end of the session only to windows.
    window.on("query-session-end", this.#leaveFirst);
    const { id } = window.webContents;
    const opened = new ElectronWindow(window);
    this.#windows.set(id, opened);
    opened.on("closed", () => this.#windows.delete(id));
    return opened;
  }

  handle(channel: string, operation: (message: Message, input: unknown) => Promise<unknown>): Off {
    ipcMain.handle(channel, async (event, input: unknown) => {
      try {
        return { value: await operation(this.#message(event), input) };
      } catch (error) {
        return { error: error instanceof Error && error.message ? error.message : "Unknown error." };
      }
    });
    return () => ipcMain.removeHandler(channel);
  }
  listen(channel: string, listener: (message: Message, payload: unknown) => void): Off {
    const entry = (event: IpcMainEvent, payload: unknown): void => {
      if (this.#windows.has(event.sender.id)) listener(this.#message(event), payload);
    };
    ipcMain.on(channel, entry);
    return () => void ipcMain.off(channel, entry);
  }
  #message(event: IpcMainEvent | IpcMainInvokeEvent): Message {
    const window = this.#windows.get(event.sender.id);
    if (!window) throw new Error("This window is gone.");
    return window.page.message(event);
  }

  chat(handler: ChatHandler): Off {
    const registry = session.fromPartition(APP_PARTITION).protocol;
    registry.handle(this.#chatScheme, (request) => {
      // Missing in the types.
      const { initiatorOrigin } = request as Request & { initiatorOrigin?: string };
      return handler(request, initiatorOrigin);
    });
    return () => registry.unhandle(this.#chatScheme);
  }

  permissions(rule: PermissionRule): Off {
    for (const each of this.#sessions()) {
      each.setPermissionRequestHandler((contents, permission, answer, details) => {
        const media = "mediaTypes" in details ? (details.mediaTypes ?? []) : [];
        rule.request(this.#pageOf(contents), permission, media).then(answer, () => answer(false));
      });
      each.setPermissionCheckHandler((contents, permission, origin, { mediaType }) => {
        const media = mediaType && mediaType !== "unknown" ? [mediaType] : [];
        const page = contents ? this.#pageOf(contents) : this.#pageFrom(each, origin);
        return rule.check(page, permission, media);
      });
    }
    return () => this.#refuseAll();
  }
  #refuseAll(): void {
    for (const each of this.#sessions()) {
      each.setPermissionRequestHandler((_contents, _permission, answer) => answer(false));
      each.setPermissionCheckHandler(() => false);
      each.setDevicePermissionHandler(() => false);
    }
  }
  #sessions(): Session[] {
    return [session.defaultSession, session.fromPartition(APP_PARTITION)];
  }
  #pageOf(contents: Electron.WebContents | null) {
    return (contents && this.#windows.get(contents.id)?.page) ?? null;
  }

  /**
   * The system waits only for a program that asks it to, until this program has quit by itself. The event is missing in
   * the types.
   */
  readonly #leaveFirst = (...[event]: unknown[]): void => {
    (event as Electron.Event).preventDefault();
    this.emit("shutdown");
  };
  /** For notifications the platform doesn't name the page, only its origin. A frame from elsewhere isn't the page. */
  #pageFrom(owner: Session, origin: string) {
    const windows = [...this.#windows.values()];
    const isAsking = ({ page }: ElectronWindow) => page.contents.session === owner && page.url().startsWith(origin);
    return (origin && windows.find(isAsking)?.page) || null;
  }

  async messageBox(box: MessageBox, parent?: Window): Promise<number> {
    const options = { ...box, noLink: true };
    const given = parent instanceof ElectronWindow && !parent.destroyed() ? parent.window : null;
    // A message appears over the window in which the member is working.
    const owner = given ?? (box.type === "info" ? BrowserWindow.getFocusedWindow() : null);
    const { response } = await (owner ? dialog.showMessageBox(owner, options) : dialog.showMessageBox(options));
    return response;
  }
  tray(show: () => void, quit: () => void): Off {
    const names: Partial<Record<NodeJS.Platform, string>> = { darwin: "trayTemplate.png", win32: "icon.ico" };
    const image = nativeImage.createFromPath(join(this.#settings.resources, names[this.platform] ?? "icon.png"));
    if (this.platform === "darwin") image.setTemplateImage(true);
    const tray = new Tray(image);
    tray.setToolTip("Velto");
    tray.setContextMenu(
      Menu.buildFromTemplate([
        { label: "Show Velto", click: show },
        { type: "separator" },
        { label: "Quit Velto", click: quit },
      ]),
    );
    tray.on("double-click", show);
    return () => tray.destroy();
  }
  badge(text: string): void {
    app.dock?.setBadge(text);
  }
  async emptyCache(): Promise<void> {
    await Promise.all(this.#sessions().map((each) => each.clearCache()));
  }
  workArea(): Rect {
    return screen.getDisplayNearestPoint(screen.getCursorScreenPoint()).workArea;
  }
  async isUsed(): Promise<boolean> {
    return tellsOfUse() && powerMonitor.getSystemIdleTime() < 60;
  }
  openExternal(url: string): Promise<void> {
    return shell.openExternal(url, { activate: true });
  }

  async pictures(folder: string): Promise<string[]> {
    mkdirSync(folder, { recursive: true });
    const shown = [...this.#windows.values()].filter((window) => window.visible());
    return Promise.all(
      shown.map(async ({ window }, index) => {
        const file = join(folder, `${index + 1}.png`);
        writeFileSync(file, (await window.webContents.capturePage()).toPNG());
        return file;
      }),
    );
  }
  debugAddress(): string | null {
    return null;
  }
}
