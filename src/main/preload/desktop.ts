import { AUTH_IPC, IPC } from "../channels";
import type { BridgeHost } from "../shell/port";
import { bridgeOver, pick, requireFunction, voiceTokenOptions } from "./bridge";
import { decodeDesktopConfig } from "./config";
import type { Desktop, DesktopAuth, DesktopRequest } from "./desktop-types";

/** Runs before the scripts of the workspace, sign-in and call pages. Through it alone they reach the main process. */
export function pageBridge(host: BridgeHost): void {
  markDocument(host.platform);
  host.publish("desktopAuth", authSide(host));
  host.publish("desktop", desktopSide(host));
}

/** Pages and styles tell by these attributes that they run inside the program. */
function markDocument(platform: string): void {
  const mark = () => {
    const root = document.documentElement as HTMLElement | null;
    root?.setAttribute("data-desktop", "");
    root?.setAttribute("data-platform", platform);
    return root !== null;
  };
  if (mark()) return;
  const observer = new MutationObserver(() => {
    if (mark()) observer.disconnect();
  });
  observer.observe(document, { childList: true });
}

function authSide(host: BridgeHost): DesktopAuth {
  const { ask, on } = bridgeOver(host);
  return {
    authenticate: (input) => ask(AUTH_IPC.authenticate, input),
    getUser: () => ask(AUTH_IPC.getUser),
    onAuthError: (listener) => on(AUTH_IPC.error, listener),
    onUserUpdated: (listener) => on(AUTH_IPC.userUpdated, listener),
    requestAuth: (options) => ask(AUTH_IPC.requestAuth, options),
    signOut: () => ask(AUTH_IPC.signOut),
  };
}

function desktopSide(host: BridgeHost): Desktop {
  const { ask, tell, on } = bridgeOver(host);
  const request = (value: DesktopRequest) => ({
    path: value.path,
    method: value.method,
    ...pick(value, ["body"]),
  });
  const leaving = new Set<() => Promise<void>>();
  on(IPC.leaving, (id) => {
    Promise.all([...leaving].map((listener) => listener())).then(
      () => tell(IPC.left, id),
      () => tell(IPC.unsaved, id),
    );
  });
  return {
    apiRequest: async (value) => ask(IPC.apiRequest, request(value)),
    authRequest: async (value) => ask(IPC.authRequest, request(value)),
    config: decodeDesktopConfig(host.args),
    getCallState: () => ask(IPC.callState),
    onCallState: (listener) => on(IPC.callStateChanged, listener),
    onLeaving(listener) {
      requireFunction(listener, "Listener must be a function.");
      const entry = async () => listener();
      leaving.add(entry);
      return () => void leaving.delete(entry);
    },
    onLoanNavigation(listener) {
      requireFunction(listener, "Listener must be a function.");
      return on(IPC.loanNavigation, (loanKey: unknown) => {
        if (typeof loanKey === "string") listener(loanKey);
      });
    },
    onSessionChanged: (listener) => onSignal(IPC.sessionChanged, listener),
    onVoiceAvailable: (listener) => onSignal(IPC.voiceAvailable, listener),
    onVoiceMessage: (listener) => on(IPC.voiceMessage, listener),
    openCallLoan: (loanKey) => ask(IPC.openCallLoan, loanKey),
    openExternal: (link) => ask(IPC.openExternal, link),
    platform: host.platform,
    setNotificationBadge: (count) => tell(IPC.notificationBadge, count),
    showCall: (callId) => ask(IPC.showCall, callId),
    showWorkspace: () => ask(IPC.showWorkspace),
    isComputerUsed: () => ask(IPC.isComputerUsed),
    takeLoanNavigation: () => ask(IPC.takeLoanNavigation),
    voiceSend: (packet) => tell(IPC.voiceSend, packet),
    voiceToken: (options) => ask(IPC.voiceToken, voiceTokenOptions(options)),
  };

  function onSignal(channel: typeof IPC.sessionChanged, listener: () => void) {
    requireFunction(listener, "Listener must be a function.");
    return on(channel, () => listener());
  }
}
