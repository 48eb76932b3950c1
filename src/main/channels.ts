import type {
  CallState,
  DesktopResponse,
  DesktopUser,
  MicrophoneStatus,
  SignInFailure,
  VoiceToken,
} from "./preload/desktop-types";

/** A window's role follows from the page it shows. */
export type Role = "app" | "sign-in" | "call" | "audio";

/** The page asks and waits for one answer. The main process has to check what it sends. */
export interface Invoke<Answer> {
  readonly name: string;
  readonly roles: readonly Role[];
  readonly answer?: Answer;
}

/** The page sends a message and gets no answer. */
export interface OneWay {
  readonly name: string;
  readonly roles: readonly Role[];
}

/** The main process sends a message to a page. */
export interface Push<Payload> {
  readonly name: string;
  readonly payload?: Payload;
}

const invoke = <Answer>(name: string, ...roles: Role[]): Invoke<Answer> => ({ name, roles });
const oneWay = (name: string, ...roles: Role[]): OneWay => ({ name, roles });
const push = <Payload = undefined>(name: string): Push<Payload> => ({ name });

/**
 * Every channel between pages and main process, with the windows that may use it. Types and checks on both sides come
 * from this table.
 */
export const IPC = {
  authRequest: invoke<DesktopResponse>("desktop:auth-request", "app", "sign-in", "call"),
  apiRequest: invoke<DesktopResponse>("desktop:api-request", "app"),
  openExternal: invoke<void>("desktop:open-external", "app"),
  voiceToken: invoke<VoiceToken>("desktop:voice-token", "app", "audio"),
  microphoneAccess: invoke<MicrophoneStatus>("desktop:microphone-access", "audio"),
  microphoneEnable: invoke<MicrophoneStatus>("desktop:microphone-enable", "audio"),
  callState: invoke<CallState | null>("desktop:call-state", "call"),
  showCall: invoke<void>("desktop:show-call", "app"),
  /** Brings the workspace forward, also out of the tray. */
  showWorkspace: invoke<void>("desktop:show-workspace", "app"),
  /** Whether mouse or keyboard were used within the last minute, in any program. */
  isComputerUsed: invoke<boolean>("desktop:is-computer-used", "app"),
  takeLoanNavigation: invoke<string | null>("desktop:take-loan-navigation", "app"),
  openCallLoan: invoke<void>("desktop:open-call-loan", "call"),

  notificationBadge: oneWay("desktop:notification-badge", "app"),
  voiceSend: oneWay("desktop:voice-send", "app", "call", "audio"),
  audioReady: oneWay("desktop:audio-ready", "audio"),
  /** Sent by a window that is being closed and so has no role any more; `Audio` knows it. */
  audioShutdownAck: oneWay("desktop:audio-shutdown-ack"),
  /** The page has saved what was typed last. */
  left: oneWay("desktop:left", "app"),
  /** The page couldn't save everything: closing it would lose something. */
  unsaved: oneWay("desktop:unsaved", "app"),

  sessionChanged: push("desktop:session-changed"),
  voiceMessage: push<unknown>("desktop:voice-message"),
  voiceAvailable: push("desktop:voice-available"),
  callStateChanged: push<CallState>("desktop:call-state-changed"),
  loanNavigation: push<string>("desktop:loan-navigation"),
  audioShutdown: push<string>("desktop:audio-shutdown"),
  leaving: push<string>("desktop:leaving"),
} as const;

/** Options of the sign-in hand-off that pages, main process and web service agree on. */
export const DESKTOP_AUTH = {
  callbackPath: "/auth/callback",
  channelPrefix: "better-auth",
  clientID: "electron",
  cookiePrefix: "better-auth",
  scheme: "com.veltoos.desktop",
  storagePrefix: "velto-desktop",
} as const;

const authChannel = (name: string) => `${DESKTOP_AUTH.channelPrefix}:${name}`;

export const AUTH_IPC = {
  getUser: invoke<DesktopUser | null>(authChannel("getUser"), "app", "sign-in"),
  requestAuth: invoke<void>(authChannel("requestAuth"), "app", "sign-in"),
  authenticate: invoke<void>(authChannel("authenticate"), "app", "sign-in"),
  signOut: invoke<void>(authChannel("signOut"), "app"),
  userUpdated: push<DesktopUser | null>(authChannel("user-updated")),
  error: push<SignInFailure>(authChannel("error")),
} as const;
