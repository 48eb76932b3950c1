"use node";

import { v } from "convex/values";
import { generateRequestDetails } from "web-push";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { internalAction } from "./lib/functions";

const PATIENCE = 10_000;
/** Seconds that a push service keeps a message for a program that is closed. */
const KEPT = 24 * 60 * 60;

/** The contact that a push service may ask about messages from here. */
function sender(): string {
  const origin = process.env.VELTO_WEB_ORIGIN ?? "";
  return origin.startsWith("https:") ? origin : "mailto:velto@localhost.invalid";
}

/** Seals a message for one subscription and hands it to its push service. */
export const send = internalAction({
  args: { id: v.id("webPushSubscriptions"), message: v.string() },
  handler: async (ctx, { id, message }): Promise<null> => {
    const subscription: Doc<"webPushSubscriptions"> | null = await ctx.runQuery(internal.webPushSubscriptions.read, {
      id,
    });
    const { VAPID_PUBLIC_KEY: publicKey, VAPID_PRIVATE_KEY: privateKey } = process.env;
    if (!subscription || !publicKey || !privateKey) return null;
    const { endpoint, auth, p256dh } = subscription;
    const { method, headers, body } = generateRequestDetails({ endpoint, keys: { auth, p256dh } }, message, {
      vapidDetails: { subject: sender(), publicKey, privateKey },
      TTL: KEPT,
      urgency: "high",
    });
    const { ["Content-Length"]: _length, ...sent } = headers as Record<string, string | number>;
    const response = await fetch(endpoint, {
      method,
      headers: Object.entries(sent).map(([name, value]): [string, string] => [name, String(value)]),
      body: new Uint8Array(body!),
      redirect: "manual",
      signal: AbortSignal.timeout(PATIENCE),
    });
    if (response.status === 404 || response.status === 410)
      await ctx.runMutation(internal.webPushSubscriptions.remove, { id });
    else if (!response.ok) throw new Error(`A push service answered with status ${response.status}.`);
    return null;
  },
});
