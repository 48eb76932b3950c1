/** What the bridge gives the pages. Types only: pages import this file without pulling in any code. */

/** Ends a subscription. */
export type Unsubscribe = () => void;

export interface DesktopConfig {
  /** Origin of the backend deployment. */
  readonly convexUrl: string;
  /** Origin of the companion web service. */
  readonly webUrl: string;
}

/** A request to the web service. The main process adds the session; pages never see it. */
export interface DesktopRequest {
  path: string;
  method: string;
  body?: string;
}

export interface DesktopResponse {
  status: number;
  body: string;
}

export interface VoiceTokenInput {
  preflight?: boolean;
  refresh?: boolean;
}

export interface VoiceToken {
  token: string;
  expiresAt?: number;
}

/** One call as the voice runtime publishes it. */
export interface LiveCall {
  id: string;
  deviceId: string;
  direction: "inbound" | "outbound";
  displayName?: string;
  from?: string;
  held: boolean;
  loanKey?: string;
  muted: boolean;
  status: "creating" | "ringing" | "connecting" | "open" | "reconnecting";
  to?: string;
  voiceCallId?: string;
}

export interface CallState {
  call: LiveCall;
  /** Clock time in milliseconds at which the call was first seen open, null before that. */
  startedAt: number | null;
}

/** The global `desktop` of the workspace, sign-in and call pages. */
export interface Desktop {
  apiRequest: (request: DesktopRequest) => Promise<DesktopResponse>;
  authRequest: (request: DesktopRequest) => Promise<DesktopResponse>;
  readonly config: DesktopConfig;
  getCallState: () => Promise<CallState | null>;
  onCallState: (listener: (state: CallState) => void) => Unsubscribe;
  /**
   * The window closes as soon as the listener has finished, or after a few seconds. A listener that fails has unsaved
   * changes left.
   */
  onLeaving: (listener: () => Promise<void>) => Unsubscribe;
  onLoanNavigation: (listener: (loanKey: string) => void) => Unsubscribe;
  onSessionChanged: (listener: () => void) => Unsubscribe;
  onVoiceAvailable: (listener: () => void) => Unsubscribe;
  /** Packets are of the `velto-voice-v1` protocol; the receiver decodes them. */
  onVoiceMessage: (listener: (packet: unknown) => void) => Unsubscribe;
  openCallLoan: (loanKey: string) => Promise<void>;
  openExternal: (link: string) => Promise<void>;
  /** "darwin", "win32", "linux" … */
  readonly platform: string;
  setNotificationBadge: (count: number) => void;
  showCall: (callId: string) => Promise<void>;
  showWorkspace: () => Promise<void>;
  /** Whether mouse or keyboard were used within the last minute, in any program; false where the platform can't tell. */
  isComputerUsed: () => Promise<boolean>;
  takeLoanNavigation: () => Promise<string | null>;
  voiceSend: (packet: unknown) => void;
  voiceToken: (options?: VoiceTokenInput) => Promise<VoiceToken>;
}

export interface DesktopUser {
  id: string;
  name: string;
  email: string;
  image?: string | null;
}

/** Passed on to the web service's sign-in page. */
export interface SignInOptions {
  provider?: string;
  callbackURL?: string;
  newUserCallbackURL?: string;
  errorCallbackURL?: string;
  requestSignUp?: boolean;
}

export interface SignInFailure {
  message?: string;
  code?: string;
  status?: number;
  path?: string;
}

/** The global `desktopAuth` of the workspace, sign-in and call pages: sign-in through the system browser. */
export interface DesktopAuth {
  /** Exchanges a sign-in code that the member has entered by hand, where the browser's link can't reach the program. */
  authenticate: (input: { token: string }) => Promise<void>;
  getUser: () => Promise<DesktopUser | null>;
  onAuthError: (listener: (failure: SignInFailure) => void) => Unsubscribe;
  onUserUpdated: (listener: (user: DesktopUser | null) => void) => Unsubscribe;
  /** Opens the sign-in page in the browser; completes once that has begun. */
  requestAuth: (options?: SignInOptions) => Promise<void>;
  signOut: () => Promise<void>;
}

export type MicrophoneStatus = "granted" | "denied" | "restricted" | "unavailable";

/** The global `desktopAudio` of the hidden audio page. */
export interface DesktopAudio {
  readonly config: DesktopConfig;
  enableMicrophoneAccess: () => Promise<MicrophoneStatus>;
  onShutdown: (handler: () => unknown) => Unsubscribe;
  /** The first subscription tells the main process that the page is ready. */
  onVoiceMessage: (listener: (packet: unknown) => void) => Unsubscribe;
  readonly platform: string;
  requestMicrophoneAccess: () => Promise<MicrophoneStatus>;
  voiceSend: (packet: unknown) => void;
  voiceToken: (input?: VoiceTokenInput) => Promise<VoiceToken>;
}

declare global {
  interface Window {
    readonly desktop: Desktop;
    readonly desktopAuth: DesktopAuth;
    readonly desktopAudio: DesktopAudio;
  }
}
