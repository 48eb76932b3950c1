import { api } from "@velto/backend/convex/_generated/api";
import { CURVE } from "@velto/notifications/open-push-message";
import { base64FromBytes } from "@velto/utils/base64";
import { convex } from "@/lib/data/backend-client";
import { readSubscription, type StoredSubscription, writeSubscription } from "./stored-subscription";

// The functions of the platform that notifications need, named as in browsers. Desktop engines have no push service,
// and pages from files no service worker: the program keeps its subscription itself, and the backend acts as the push
// service.

export interface PushSubscriptionLike {
  endpoint: string;
  options: { applicationServerKey: ArrayBuffer | null };
  toJSON: () => PushSubscriptionJSON;
  unsubscribe: () => Promise<boolean>;
}

interface PushRegistration {
  pushManager: {
    getSubscription: () => Promise<PushSubscriptionLike | null>;
    subscribe: (options: {
      applicationServerKey: Uint8Array<ArrayBuffer>;
      userVisibleOnly: true;
    }) => Promise<PushSubscriptionLike>;
  };
}

export interface PushPlatform {
  isSupported: () => boolean;
  permission: () => NotificationPermission;
  requestPermission: () => Promise<NotificationPermission>;
  /** Undefined until something was registered. */
  getRegistration: () => Promise<PushRegistration | undefined>;
  /** Ready once it settles. */
  register: () => Promise<PushRegistration>;
}

const base64url = (bytes: Uint8Array) =>
  base64FromBytes(bytes).replaceAll("+", "-").replaceAll("/", "_").replaceAll("=", "");

/** The backend's address may change between starts; the key at its end, which identifies this program, stays. */
async function subscriptionOf(stored: StoredSubscription): Promise<PushSubscriptionLike> {
  const endpoint = `${await convex.query(api.webPushMessages.getAddress, {})}${stored.key}`;
  const keys = { auth: base64url(stored.auth), p256dh: base64url(stored.publicKey) };
  return {
    endpoint,
    options: { applicationServerKey: stored.applicationServerKey.buffer },
    toJSON: () => ({ endpoint, keys }),
    unsubscribe: async () => {
      await writeSubscription(undefined);
      return true;
    },
  };
}

const registration: PushRegistration = {
  pushManager: {
    getSubscription: async () => {
      const stored = await readSubscription();
      return stored ? subscriptionOf(stored) : null;
    },
    subscribe: async ({ applicationServerKey }) => {
      const { privateKey, publicKey } = await crypto.subtle.generateKey(CURVE, false, ["deriveBits"]);
      const stored: StoredSubscription = {
        key: base64url(crypto.getRandomValues(new Uint8Array(32))),
        privateKey,
        publicKey: new Uint8Array(await crypto.subtle.exportKey("raw", publicKey)),
        auth: crypto.getRandomValues(new Uint8Array(16)),
        applicationServerKey,
      };
      await writeSubscription(stored);
      return subscriptionOf(stored);
    },
  },
};

export const pushPlatform: PushPlatform = {
  isSupported: () => isSecureContext && "Notification" in window,
  permission: () => Notification.permission,
  requestPermission: () => Notification.requestPermission(),
  getRegistration: async () => registration,
  register: async () => registration,
};
