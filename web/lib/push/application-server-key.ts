import { bytesFromBase64 } from "@velto/utils/base64";
import type { PushSubscriptionLike } from "./push-platform";

/** The bytes of unpadded base64url, as push services want them. */
export function getApplicationServerKey(text: string): Uint8Array<ArrayBuffer> {
  const padded = text.padEnd(Math.ceil(text.length / 4) * 4, "=");
  return bytesFromBase64(padded.replaceAll("-", "+").replaceAll("_", "/"));
}

export function subscriptionUsesKey({ options }: PushSubscriptionLike, vapidPublicKey: string): boolean {
  if (!options.applicationServerKey) return false;
  const [used, wanted] = [new Uint8Array(options.applicationServerKey), getApplicationServerKey(vapidPublicKey)];
  return used.length === wanted.length && used.every((byte, index) => byte === wanted[index]);
}
