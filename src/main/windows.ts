/*
 * Opens and looks after the windows for the app, for signing in and for audio. The first two share
 * one slot each in `open`, and a lock with a single permit makes opening and switching run one
 * after the other, including the page load. Event handlers can't wait for the lock, so they start
 * background work through `tasks` and check `quitting` and `destroyed()` again when it matters.
 * Once `quitting` is set, the app and sign-in windows no longer open and their closing isn't
 * refused.
 */
import { Effect, Semaphore, type Scope } from "effect";
import type { Push, Role } from "./channels";
import type { Dialogs } from "./dialogs";
import type { Log } from "./log";
import { makeMicrophone, type MicrophonePermissionError } from "./microphone";
import { allowedPermission } from "./permissions";
import { encodeDesktopConfig } from "./preload/config";
import type { DesktopConfig, MicrophoneStatus } from "./preload/desktop-types";
import { isRendererUrl, pageUrl, type PageName } from "./roles";
import { listen, makeTasks, native, runAsPromise } from "./scope";
import type { Off, Page, PageSource, Shell, Window, WindowOptions } from "./shell/port";

/** A page that never reports its first paint is shown after this time. */
const REVEAL_AFTER_MS = 5000;
const ABORTED_LOAD = -3;

export interface WindowsOptions {
  shell: Shell;
  config: DesktopConfig;
  log: Log;
  dialogs: Dialogs;
  /** Links that pages try to open or to navigate to. Never fails. */
  openLink: (url: string) => Effect.Effect<void>;
  quit: () => void;
}

/** Runs each time a window gains the focus. */
export type FocusAction = Effect.Effect<void>;

export interface AudioWindow {
  window: Window;
  load: Effect.Effect<void, unknown>;
}

export interface Windows {
  openApp: (onFocus: FocusAction) => Effect.Effect<void>;
  openSignIn: (onFocus: FocusAction) => Effect.Effect<void>;
  /** Makes the window for the session key the only one of the two. */
  switchSession: (key: string | null, onFocus: FocusAction) => Effect.Effect<void>;
  /**
   * The caller owns this window: it isn't kept in `open`, and a failed load reaches the caller
   * through `load`.
   */
  createAudio: () => AudioWindow;
  installPermissions: (roleOf: (page: Page | null) => Role | null) => Effect.Effect<unknown, never, Scope.Scope>;
  appWindow: () => Window | undefined;
  signInWindow: () => Window | undefined;
  /**
   * Does nothing when the window is gone or shows another address. The message isn't kept for
   * later.
   */
  sendToApp: <Payload>(channel: Push<Payload>, payload?: Payload) => void;
  sendToSignIn: <Payload>(channel: Push<Payload>, payload?: Payload) => void;
  requestMicrophoneAccess: Effect.Effect<MicrophoneStatus>;
  enableMicrophoneAccess: Effect.Effect<MicrophoneStatus>;
  /** From now on no window opens and closing is no longer prevented. */
  beginQuit: () => void;
}

type MainPage = "index" | "sign-in";

const LOOKS: Record<MainPage, Omit<WindowOptions, "args">> = {
  index: {
    kind: "app",
    title: "Velto",
    bounds: { width: 1280, height: 840 },
    min: { width: 960, height: 600 },
  },
  "sign-in": { kind: "sign-in", title: "Sign in to Velto", bounds: { width: 440, height: 560 } },
};

/**
 * The top level may show only the page's own address, while frames inside it may show only the two
 * blank documents. Without `openLink`, refused addresses are dropped.
 */
export function guardNavigation(page: Page, source: PageSource, name: PageName, openLink?: (url: string) => void): Off {
  return page.guard({
    allow: (url, topLevel) =>
      topLevel ? isRendererUrl(source, name, url) : url === "about:blank" || url === "about:srcdoc",
    refused: (url) => openLink?.(url),
  });
}

export const makeWindows = (options: WindowsOptions): Effect.Effect<Windows, never, Scope.Scope> =>
  Effect.gen(function* () {
    const { shell, config, log, dialogs, openLink, quit } = options;
    // Not reentrant: code that holds the permit must call `openWindow` directly, because `openApp`
    // or `openSignIn` would wait for it forever.
    const lock = Semaphore.makeUnsafe(1);
    const open: { [P in MainPage]?: Window | undefined } = {};
    // The page that `switchSession` chose last. `openApp` and `openSignIn` don't change it.
    let selected: MainPage | undefined;
    let quitting = false;

    // A destroyed window counts as absent even if its `closed` event hasn't emptied the slot yet.
    const current = (page: MainPage) => (open[page]?.destroyed() ? undefined : open[page]);
    const destroy = (page: MainPage) => current(page)?.destroy();

    yield* Effect.addFinalizer(() =>
      Effect.sync(() => {
        // Set before the windows go, so that a close request raised on the way is neither refused
        // nor turned into another quit.
        quitting = true;
        destroy("index");
        destroy("sign-in");
      }),
    );
    const tasks = yield* makeTasks(log);

    const microphone = makeMicrophone({
      platform: shell.platform,
      status: () => shell.microphone.status(),
      ask: () => shell.microphone.ask(),
      openSettings: (url) => shell.openExternal(url),
    });
    // Turns a failure into the status "unavailable", so callers have no error to handle and a
    // failed check can't pass for a grant.
    const orUnavailable = (status: Effect.Effect<MicrophoneStatus, MicrophonePermissionError>) =>
      Effect.catchTag(status, "MicrophonePermissionError", (error) => {
        log("Microphone permission failed", error);
        return Effect.succeed<MicrophoneStatus>("unavailable");
      });
    const requestMicrophoneAccess = orUnavailable(microphone.request);

    const openWindow = (name: MainPage, onFocus: FocusAction) =>
      Effect.suspend(() => {
        // Read when the effect runs, not when it is built, because quitting may begin while a
        // caller waits for the lock.
        if (quitting) return Effect.void;
        const existing = current(name);
        if (existing) {
          existing.show();
          existing.focus();
          return Effect.void;
        }
        const window = shell.open({ ...LOOKS[name], args: [encodeDesktopConfig(config)] });
        open[name] = window;
        // Only describes the load, which starts when the returned effect runs. The listeners below
        // are therefore attached in time for its events, and the same effect can run again for a
        // retry.
        const load = loadPage(window, name);
        guardNavigation(window.page, shell.pages, name, (url) => tasks(openLink(url)));
        revealWhenReady(window, name);
        watchWindow(window, name, onFocus);
        watchFailures(window, load);
        return load;
      });

    const loadPage = (window: Window, name: MainPage) =>
      Effect.catch(
        native(() => window.page.load(pageUrl(shell.pages, name))),
        (error) =>
          Effect.sync(() => {
            // Logs the error and ends normally. The question to the member comes from the
            // `load-failed` event instead.
            if (!window.destroyed()) log("App renderer load failed", error);
          }),
      );

    function revealWhenReady(window: Window, name: MainPage): void {
      let revealed = false;
      const reveal = () => {
        // Both the `ready` event and the timer end up here, and whichever comes first wins.
        if (revealed || window.destroyed()) return;
        revealed = true;
        if (!window.visible()) window.show();
        // Asked only once the app window is revealed, so the system's question doesn't come up
        // before it.
        if (name === "index") tasks(requestMicrophoneAccess);
      };
      window.on("ready", reveal);
      tasks(Effect.andThen(Effect.sleep(REVEAL_AFTER_MS), Effect.sync(reveal)));
    }

    function watchWindow(window: Window, name: MainPage, onFocus: FocusAction): void {
      window.on("focus", () => tasks(onFocus));
      window.on("close-request", (refuse) => {
        if (quitting) return;
        // Closing the sign-in window quits, while the app window is merely hidden and keeps its
        // page, so `openApp` can show it again.
        if (name === "sign-in") return quit();
        refuse();
        window.hide();
      });
      window.on("closed", () => {
        // An old window may report its end after a new one has taken the slot, which must then
        // stay as it is.
        if (open[name] === window) open[name] = undefined;
      });
    }

    function watchFailures(window: Window, load: Effect.Effect<void>): void {
      let asking = false;
      const offerRetry = (title: string, detail: string, label?: string) => {
        // One failure often raises several events; the member needs one question.
        if (quitting || asking) return;
        asking = true;
        // The flag is cleared as soon as the dialog ends and before the load runs again, so a
        // second failure can ask again.
        tasks(
          dialogs.askRetry(title, withoutStack(detail), window, label).pipe(
            Effect.ensuring(Effect.sync(() => (asking = false))),
            Effect.flatMap((again) => {
              // The dialog may stay open for long, so the state is checked again before the answer
              // is used.
              if (quitting || window.destroyed()) return Effect.void;
              return again ? load : Effect.sync(quit);
            }),
            Effect.catch((error) => Effect.sync(() => log("Couldn't recover app window", error))),
          ),
        );
      };
      window.page.on("process-gone", (reason) => {
        if (reason === "clean-exit") return;
        offerRetry("Velto stopped unexpectedly", `The window's renderer exited (${reason}).`, "Reload");
      });
      window.page.on("load-failed", (code, description) => {
        if (code !== ABORTED_LOAD) offerRetry("Velto couldn't load", `${description} (${code})`);
      });
      window.page.on("unresponsive", () =>
        offerRetry("Velto isn't responding", "You can reload the window or quit Velto.", "Reload"),
      );
      window.page.on("bridge-failed", (error) =>
        tasks(dialogs.showError("Velto couldn't connect its window to the desktop app", error, window)),
      );
    }

    const send = (name: MainPage, channel: Push<unknown>, payload: unknown) => {
      const page = current(name)?.page;
      // The address is checked at the time of sending, so a payload isn't delivered to a page
      // other than the window's own.
      if (page && !page.gone() && isRendererUrl(shell.pages, name, page.url())) page.send(channel.name, payload);
    };

    return {
      openApp: (onFocus) => lock.withPermit(openWindow("index", onFocus)),
      openSignIn: (onFocus) => lock.withPermit(openWindow("sign-in", onFocus)),
      switchSession: (key, onFocus) =>
        lock.withPermit(
          Effect.suspend(() => {
            if (quitting) return Effect.void;
            const wanted = key === null ? "sign-in" : "index";
            // Example: the first call with a key opens the app window. A second call with another
            // key finds "index" chosen and its window alive, so it neither focuses nor reloads it.
            // A null key then destroys that window and opens the sign-in window.
            const previous = selected;
            selected = wanted;
            destroy(wanted === "index" ? "sign-in" : "index");
            return wanted !== previous || !current(wanted) ? openWindow(wanted, onFocus) : Effect.void;
          }),
        ),
      createAudio: () => {
        const window = shell.open({
          kind: "audio",
          title: "Velto Audio",
          bounds: { width: 320, height: 240 },
          args: [encodeDesktopConfig(config)],
        });
        guardNavigation(window.page, shell.pages, "audio");
        return { window, load: native(() => window.page.load(pageUrl(shell.pages, "audio"))) };
      },
      installPermissions: (roleOf) =>
        listen(() =>
          shell.permissions({
            request: async (page, permission, media) => {
              // Comes first, so a page without the right can't set off the system's question.
              if (!allowedPermission(roleOf(page), permission, media)) return false;
              return permission !== "media" || (await runAsPromise(requestMicrophoneAccess)) === "granted";
            },
            // Has to answer at once, so it reads the present status and never asks the system.
            check: (page, permission, media) =>
              allowedPermission(roleOf(page), permission, media) && (permission !== "media" || microphone.isGranted()),
          }),
        ),
      appWindow: () => current("index"),
      signInWindow: () => current("sign-in"),
      sendToApp: (channel, payload) => send("index", channel, payload),
      sendToSignIn: (channel, payload) => send("sign-in", channel, payload),
      requestMicrophoneAccess,
      enableMicrophoneAccess: orUnavailable(microphone.enable),
      beginQuit: () => {
        quitting = true;
      },
    };
  });

/** Where the text was put together tells nobody anything. */
const withoutStack = (message: string) => Object.assign(new Error(message), { stack: undefined });
