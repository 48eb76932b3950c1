import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import { useEffect, useState } from "react";
import { getApplicationServerKey, subscriptionUsesKey } from "./application-server-key";
import { pushPlatform, type PushPlatform, type PushSubscriptionLike } from "./push-platform";
import { subscriptionRecord, usePushRegistration } from "./use-push-registration";

const BLOCKED = "Notifications are blocked. Allow them in your browser settings to enable this preference.";

/** What went wrong, then what to do. */
const withAdvice = (error: unknown, advice: string) =>
  [error instanceof Error ? error.message : "", advice].filter(Boolean).join(" ");

/** Whether the system shows the member's notifications from this program, with the functions to change that. */
export function useWebPushNotifications(vapidPublicKey: string, platform: PushPlatform = pushPlatform) {
  const upsert = useMutation(api.webPushSubscriptions.upsert);
  const [support, setSupport] = useState<"checking" | "supported" | "unsupported">("checking");
  const [subscription, setSubscription] = useState<PushSubscriptionLike | null>();
  const [isUpdating, setIsUpdating] = useState(false);
  const [error, setError] = useState("");
  const status = usePushRegistration(subscription, (cause) =>
    setError(withAdvice(cause, "Turn Web Push off & on to restore browser notifications.")),
  );

  useEffect(() => {
    let isCurrent = true;
    const isSupported = platform.isSupported();
    const check = isSupported ? findSubscription(platform, vapidPublicKey) : Promise.resolve(null);
    check
      .catch((cause: unknown) => {
        if (isCurrent) setError(withAdvice(cause, "Reload the page to check your browser notifications."));
        return null;
      })
      .then((found) => {
        if (!isCurrent) return;
        setSupport(isSupported ? "supported" : "unsupported");
        setSubscription(found);
      })
      .catch(() => undefined);
    return () => {
      isCurrent = false;
    };
  }, [platform, vapidPublicKey]);

  const isEnabled = Boolean(subscription) && status === "mine";
  const isChecking = support === "checking" || subscription === undefined || (subscription && status === undefined);
  const isDenied = support === "supported" && platform.permission() === "denied";

  const enable = async (): Promise<boolean> => {
    if (support !== "supported") return false;
    setIsUpdating(true);
    setError("");
    let obtained: PushSubscriptionLike | undefined;
    try {
      await askPermission(platform);
      obtained = await subscribe(platform, vapidPublicKey);
      const record = subscriptionRecord(obtained);
      if (!record) throw new Error("Turn Web Push off & on to reconnect browser notifications.");
      await upsert({ subscription: record });
      setSubscription(obtained);
      setIsUpdating(false);
      return true;
    } catch (cause) {
      if (obtained && obtained.endpoint !== subscription?.endpoint) await obtained.unsubscribe().catch(() => false);
      setError(withAdvice(cause, "Allow notifications in your browser settings, then try again."));
      setIsUpdating(false);
      return false;
    }
  };

  return {
    description: error || describe(support, isDenied, isEnabled),
    isDisabled: support === "unsupported" || isDenied || Boolean(isChecking) || isUpdating,
    ensureEnabled: async () => isEnabled || enable(),
  };
}

function describe(support: string, isDenied: boolean, isEnabled: boolean): string {
  if (support === "unsupported")
    return "This browser does not support web push. On iPhone or iPad, add Velto to your Home Screen first.";
  if (isDenied) return BLOCKED;
  return isEnabled
    ? "This browser is ready to receive your selected notifications."
    : "Enable Web Push to receive your selected notifications in this browser.";
}

/**
 * A subscription for another server key receives no messages. It is renewed if that needs no question to the member.
 */
async function findSubscription(platform: PushPlatform, vapidPublicKey: string): Promise<PushSubscriptionLike | null> {
  const registration = await platform.getRegistration();
  const found = (await registration?.pushManager.getSubscription()) ?? null;
  if (!found || subscriptionUsesKey(found, vapidPublicKey)) return found;
  await found.unsubscribe();
  return platform.permission() === "granted" ? subscribe(platform, vapidPublicKey) : null;
}

async function askPermission(platform: PushPlatform): Promise<void> {
  const permission = platform.permission();
  const answer = permission === "default" ? await platform.requestPermission() : permission;
  if (answer !== "granted") throw new Error(BLOCKED);
}

async function subscribe(platform: PushPlatform, vapidPublicKey: string): Promise<PushSubscriptionLike> {
  const { pushManager } = await platform.register();
  const known = await pushManager.getSubscription();
  if (known && subscriptionUsesKey(known, vapidPublicKey)) return known;
  await known?.unsubscribe();
  return pushManager.subscribe({
    applicationServerKey: getApplicationServerKey(vapidPublicKey),
    userVisibleOnly: true,
  });
}
