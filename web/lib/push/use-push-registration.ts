import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import { useEffect, useEffectEvent } from "react";
import { useQuery } from "@/lib/data/queries";
import type { PushSubscriptionLike } from "./push-platform";

/** What the backend must know to reach a subscription; nothing while it is incomplete. */
export function subscriptionRecord(subscription: PushSubscriptionLike) {
  const { endpoint, expirationTime, keys } = subscription.toJSON();
  if (!endpoint || !keys?.auth || !keys.p256dh) return undefined;
  return { auth: keys.auth, endpoint, p256dh: keys.p256dh, ...(expirationTime != null && { expirationTime }) };
}

/** Assigns a subscription to the member who uses the program now, and tells whose it is. */
export function usePushRegistration(
  subscription: PushSubscriptionLike | null | undefined,
  onError: (error: unknown) => void,
) {
  const upsert = useMutation(api.webPushSubscriptions.upsert);
  const endpoint = subscription?.endpoint;
  const status = useQuery(api.webPushSubscriptions.getEndpointStatus, endpoint ? { endpoint } : "skip");
  const register = useEffectEvent(() => {
    const record = subscription && subscriptionRecord(subscription);
    if (record) upsert({ subscription: record }).catch(onError);
  });
  useEffect(() => {
    if (endpoint && (status === "missing" || status === "other")) register();
  }, [endpoint, status]);
  return status;
}
