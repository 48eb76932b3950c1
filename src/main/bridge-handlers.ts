import { Effect, type Scope } from "effect";
import { AUTH_IPC, IPC } from "./channels";
import { DesktopInputError } from "./errors";
import { makeBridge } from "./ipc";
import type { DesktopConfig } from "./preload/desktop-types";
import { senderRole, type LivePages } from "./roles";
import { listen, native } from "./scope";
import { openExternal, type Platform, type Services } from "./make-services";
import { isRecord } from "./validation/record";
import { isVoicePacket } from "./calls/voice-packets";

const LOAN_KEY = /^[A-Za-z0-9_-]{1,256}$/;

/** What start-up, windows and bridge share while the program runs. */
export interface AppState {
  /** Absent until the first session state is known. */
  sessionKey: string | null | undefined;
  /** The loan that a call window asked to open, or the page of a link, until the workspace has opened it. */
  pendingPage: string | null;
  stopping: boolean;
}

interface BridgeContext {
  platform: Platform;
  config: DesktopConfig;
  services: Services;
  state: AppState;
  livePages: () => LivePages;
  setBadge: (count: unknown) => void;
  onFocus: Effect.Effect<void>;
}

const refuse = (message: string) => Effect.fail(new DesktopInputError(message));

/** Connects every channel to the service that handles it. */
export const installBridge = (context: BridgeContext): Effect.Effect<void, never, Scope.Scope> =>
  Effect.gen(function* () {
    const { platform, config, services, state, livePages, setBadge, onFocus } = context;
    const { shell, log } = platform;
    const { windows, callWindows, audio, auth } = services;
    const bridge = yield* makeBridge({
      shell,
      log,
      roleOf: (message) => senderRole(message, livePages(), shell.pages),
      stopping: () => state.stopping,
    });

    yield* bridge.handle(IPC.authRequest, (input, { role }) =>
      role === "call" && !(isRecord(input) && input.method === "GET")
        ? refuse("Call windows can only read authentication.")
        : auth.authRequest(input),
    );
    yield* bridge.handle(IPC.apiRequest, auth.apiRequest);
    yield* bridge.handle(IPC.openExternal, (link) => openExternal(shell, config, link));
    yield* bridge.handle(IPC.voiceToken, auth.voiceToken);
    yield* bridge.handle(IPC.microphoneAccess, () => windows.requestMicrophoneAccess);
    yield* bridge.handle(IPC.microphoneEnable, () => windows.enableMicrophoneAccess);
    yield* bridge.handle(AUTH_IPC.getUser, () => auth.bridges.getUser);
    yield* bridge.handle(AUTH_IPC.requestAuth, auth.bridges.requestAuth);
    yield* bridge.handle(AUTH_IPC.authenticate, auth.bridges.authenticate);
    yield* bridge.handle(AUTH_IPC.signOut, () => auth.bridges.signOut);
    yield* bridge.handle(IPC.callState, (_, { page }) => Effect.sync(() => callWindows.stateFor(page)));
    yield* bridge.handle(IPC.showCall, (callId) =>
      typeof callId === "string" && callWindows.showCall(callId)
        ? Effect.void
        : refuse("This call is no longer available."),
    );
    yield* bridge.handle(IPC.showWorkspace, () => windows.openApp(onFocus));
    yield* bridge.handle(IPC.isComputerUsed, () => native(() => shell.isUsed()));
    yield* bridge.handle(IPC.takeLoanNavigation, () =>
      Effect.sync(() => {
        const page = state.pendingPage;
        state.pendingPage = null;
        return page;
      }),
    );
    yield* bridge.handle(IPC.openCallLoan, (loanKey, { page }) => {
      const isLoan = typeof loanKey === "string" && LOAN_KEY.test(loanKey);
      if (!isLoan || !callWindows.stateFor(page) || !state.sessionKey)
        return refuse("This call has no associated loan.");
      state.pendingPage = loanKey;
      return Effect.andThen(
        windows.openApp(onFocus),
        Effect.sync(() => windows.sendToApp(IPC.loanNavigation, loanKey)),
      );
    });

    yield* bridge.listen(IPC.notificationBadge, (count) => {
      if (state.stopping) return;
      try {
        setBadge(count);
      } catch (error) {
        log("Couldn't update the notification badge", error);
      }
    });
    yield* bridge.listen(IPC.voiceSend, (packet, { role, page }) => {
      if (state.stopping || !isVoicePacket(packet)) return;
      if (role === "audio") audio.fromAudio(audio.window()!, packet);
      else if (role === "app" || callWindows.allows(page, packet)) audio.fromApp(packet);
    });
    yield* bridge.listen(IPC.left, (id, { page }) => windows.pageAnswered(page, id, true));
    yield* bridge.listen(IPC.unsaved, (id, { page }) => windows.pageAnswered(page, id, false));
    yield* bridge.listen(IPC.audioReady, () => {
      audio.markReady(audio.window()!);
      windows.sendToApp(IPC.voiceAvailable);
    });
    // A window that is being closed has lost its role, but its answer is still awaited.
    yield* listen(() =>
      shell.listen(IPC.audioShutdownAck.name, (message, id) => {
        const window = audio.closingWindow(message.page);
        if (window && senderRole(message, { calls: [], audio: window.page }, shell.pages) === "audio")
          audio.acknowledgeShutdown(window, id);
      }),
    );
  });
