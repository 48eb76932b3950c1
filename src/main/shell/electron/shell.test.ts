import { EventEmitter } from "node:events";
import { createRequire } from "node:module";
import { afterEach, expect, test, vi } from "vitest";
import { platformUpdateClient } from "../../update-client";

/** The platform's program isn't installed, so this fakes it, after its types and the update client's code. */
const platform = vi.hoisted(() => ({ windows: [] as unknown[], menus: [] as unknown[], sessions: [] as unknown[] }));

vi.mock("electron", async () => {
  const { EventEmitter: Emitter } = await import("node:events");
  const quiet = (given: object) =>
    new Proxy(given, { get: (target, name) => Reflect.get(target, name) ?? (() => undefined) });
  class Session {
    check: unknown;
    protocol = { handle: () => undefined };
    setPermissionCheckHandler = (handler: unknown) => (this.check = handler);
    setPermissionRequestHandler = () => undefined;
    setDevicePermissionHandler = () => undefined;
  }
  const [own, app] = [new Session(), new Session()];
  platform.sessions.push(app);
  class BrowserWindow extends Emitter {
    hidden = 0;
    full = false;
    webContents = Object.assign(new Emitter(), {
      id: platform.windows.length + 1,
      session: app,
      corrected: [] as string[],
      replaceMisspelling(word: string) {
        this.corrected.push(word);
      },
      setWindowOpenHandler: () => undefined,
      isDestroyed: () => false,
      getURL: () => "velto-app://pages/index.html",
    });
    constructor() {
      super();
      platform.windows.push(this);
    }
    isFullScreen = () => this.full;
    setFullScreen = (full: boolean) => (this.full = full);
    hide = () => (this.hidden += 1);
    isMinimized = () => false;
    show = () => undefined;
  }
  return {
    BrowserWindow,
    Menu: {
      buildFromTemplate: (items: unknown) => ({ items, popup: () => platform.menus.push(items) }),
      setApplicationMenu: (menu: { items: unknown }) => platform.menus.push(menu.items),
    },
    app: quiet(Object.assign(new Emitter(), { isPackaged: true, getPath: () => "/", commandLine: quiet({}) })),
    autoUpdater: new Emitter(),
    powerMonitor: new Emitter(),
    session: { defaultSession: own, fromPartition: () => app },
    protocol: {},
    ...Object.fromEntries(
      ["Tray", "dialog", "ipcMain", "nativeImage", "net", "screen", "shell", "systemPreferences"].map((name) => [
        name,
        {},
      ]),
    ),
  };
});

type Played = EventEmitter & { hidden: number; full: boolean; webContents: EventEmitter & { corrected: string[] } };

async function openWindow() {
  const { ElectronShell } = await import("./shell");
  const shell = new ElectronShell({ pages: "/", bridges: { page: "", audio: "" }, resources: "/" });
  const window = shell.open({ kind: "app", title: "Velto", bounds: { width: 1, height: 1 }, args: [] });
  return { shell, window, played: platform.windows.at(-1) as Played };
}

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

test("Windows waits with its end until the program has left", async () => {
  const { shell, played } = await openWindow();
  const told = vi.fn();
  shell.on("shutdown", told);
  const preventDefault = vi.fn();
  played.emit("query-session-end", { preventDefault, reasons: ["logoff"] });
  expect([told.mock.calls.length, preventDefault.mock.calls.length]).toEqual([1, 1]);
});

test("notifications, for which no page is named, are the workspace's own only", async () => {
  const { shell, window } = await openWindow();
  shell.permissions({ request: async () => false, check: (page) => page === window.page });
  const { check } = platform.sessions[0] as { check: (...values: unknown[]) => boolean };
  const ask = (origin: string) => check(null, "notifications", origin, {});
  expect(["velto-app://pages", "https://elsewhere.example", ""].map(ask)).toEqual([true, false, false]);
});

test("the right button offers corrections and the clipboard", async () => {
  const { played } = await openWindow();
  const editFlags = { canCut: false, canCopy: false, canPaste: true, canSelectAll: true };
  const press = (params: object) =>
    played.webContents.emit("context-menu", {}, { isEditable: false, selectionText: "", editFlags, ...params });
  press({});
  press({ selectionText: "6.25 %" });
  press({ isEditable: true, misspelledWord: "morgage", dictionarySuggestions: ["mortgage"] });
  const menus = platform.menus as { label?: string; role?: string; type?: string; click?: () => void }[][];
  expect(menus.map((items) => items.map(({ label, role, type }) => label ?? role ?? type))).toEqual([
    ["copy"],
    ["mortgage", "Add to Dictionary", "separator", "cut", "copy", "paste", "selectAll"],
  ]);
  menus[1]![0]!.click!();
  expect(played.webContents.corrected).toEqual(["mortgage"]);
});

test.each([
  ["darwin", true],
  ["win32", false],
] as const)("on %s the keys for zooming and the clipboard work, and none reloads the page", async (system, isMac) => {
  vi.spyOn(process, "platform", "get").mockReturnValue(system);
  const { shell } = await openWindow();
  await shell.start();
  const menu = JSON.stringify(platform.menus.at(-1));
  const has = (role: string) => menu.includes(`"${role}"`);
  // On a Mac the program's own menu shows the version, elsewhere the help menu does.
  expect(["editMenu", "about", "fileMenu", "zoomIn"].map(has)).toEqual([isMac, !isMac, true, true]);
  // The platform's own menu for the view has both.
  expect(menu).not.toMatch(/reload|devtools|viewMenu/i);
});

test("a Mac's window leaves the full screen before it hides, unless it is wanted again", async () => {
  vi.spyOn(process, "platform", "get").mockReturnValue("darwin");
  const { window, played } = await openWindow();
  played.full = true;
  window.hide();
  expect([played.full, played.hidden]).toEqual([false, 0]);
  played.emit("leave-full-screen");
  expect(played.hidden).toBe(1);
  played.full = true;
  window.hide();
  window.show();
  played.emit("leave-full-screen");
  expect(played.hidden).toBe(1);
});

test("a Mac's update starts the program again only when asked to", async () => {
  vi.spyOn(process, "platform", "get").mockReturnValue("darwin");
  vi.stubEnv("VELTO_UPDATE_FEED", "https://updates.velto.test");
  const done: string[] = [];
  const say = (word: string) => () => void done.push(word);
  const native = Object.assign(new EventEmitter(), { checkForUpdates: say("fetch"), quitAndInstall: say("restart") });
  const app = { getVersion: () => "1.0.0", getName: () => "velto", isPackaged: true, quit: say("quit") };
  // The update client's own code, which loads the platform by itself.
  const { cache, resolve } = createRequire(import.meta.url);
  cache[resolve("electron")] = { exports: { app, autoUpdater: native } } as NodeJS.Module;
  const client = await platformUpdateClient();
  client.quitAndInstall(true, false);
  native.emit("update-downloaded");
  client.quitAndInstall(true, true);
  expect(done).toEqual(["fetch", "quit", "restart"]);
});
