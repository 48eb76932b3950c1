import type { Desktop, DesktopAuth } from "../../src/main/preload/desktop-types";

// Component tests and the gallery run in an ordinary page: this bridge leads nowhere, and a test that needs an answer
// gives its own.
const unsubscribe = () => {};
const unanswered = () => Promise.reject(new Error("No main process behind this page."));

const desktop: Desktop = {
  apiRequest: unanswered,
  authRequest: unanswered,
  config: { convexUrl: "http://127.0.0.1:1", webUrl: "http://127.0.0.1:2" },
  getCallState: async () => null,
  onCallState: () => unsubscribe,
  onLeaving: () => unsubscribe,
  onLoanNavigation: () => unsubscribe,
  onSessionChanged: () => unsubscribe,
  onVoiceAvailable: () => unsubscribe,
  onVoiceMessage: () => unsubscribe,
  openCallLoan: unanswered,
  openExternal: unanswered,
  platform: "linux",
  setNotificationBadge: () => {},
  showCall: unanswered,
  showWorkspace: unanswered,
  isComputerUsed: async () => false,
  takeLoanNavigation: async () => null,
  voiceSend: () => {},
  voiceToken: unanswered,
};
const desktopAuth: DesktopAuth = {
  authenticate: unanswered,
  getUser: async () => null,
  onAuthError: () => unsubscribe,
  onUserUpdated: () => unsubscribe,
  requestAuth: unanswered,
  signOut: unanswered,
};
Object.assign(window, { desktop, desktopAuth });
