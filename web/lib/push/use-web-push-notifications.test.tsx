import { api } from "@velto/backend/convex/_generated/api";
import { afterEach, expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { queryClient, queryOptions } from "@/lib/data/query-client";
import { SignedIn } from "@/testing/signed-in";
import { getApplicationServerKey } from "./application-server-key";
import type { PushPlatform, PushSubscriptionLike } from "./push-platform";
import { useWebPushNotifications } from "./use-web-push-notifications";

afterEach(() => queryClient.clear());

const KEY = `B${"A".repeat(85)}E`;

interface Situation {
  supported?: boolean;
  permission?: NotificationPermission;
  /** What the member answers when asked. */
  answer?: NotificationPermission;
  /** The server key of the subscription that is there already. */
  subscribedWith?: string;
  status?: "mine" | "missing" | "other";
  refused?: boolean;
}

/** Runs the hook on a platform that records what it is asked. */
async function open({ supported = true, permission = "granted", answer, subscribedWith, status, refused }: Situation) {
  const log: string[] = [];
  let made = 0;
  const subscription = (key: string): PushSubscriptionLike => {
    const endpoint = `https://push.example/${++made}`;
    if (status)
      queryClient.setQueryData(queryOptions(api.webPushSubscriptions.getEndpointStatus, { endpoint }).queryKey, status);
    return {
      endpoint,
      options: { applicationServerKey: getApplicationServerKey(key).buffer },
      toJSON: () => ({ endpoint, expirationTime: null, keys: { auth: "auth", p256dh: "p256dh" } }),
      unsubscribe: async () => {
        log.push(`unsubscribe ${endpoint}`);
        current = null;
        return true;
      },
    };
  };
  let current = subscribedWith ? subscription(subscribedWith) : null;
  const registration = {
    pushManager: {
      getSubscription: async () => current,
      subscribe: async () => {
        log.push("subscribe");
        return (current = subscription(KEY));
      },
    },
  };
  const platform: PushPlatform = {
    isSupported: () => supported,
    permission: () => permission,
    requestPermission: async () => (permission = answer ?? permission),
    getRegistration: async () => registration,
    register: async () => registration,
  };
  const backend = {
    mutation: async (_: unknown, { subscription: { endpoint } }: { subscription: { endpoint: string } }) => {
      log.push(`register ${endpoint}`);
      if (refused) throw new Error("The server is away.");
    },
  };

  function Screen() {
    const { isDisabled, description, ensureEnabled } = useWebPushNotifications(KEY, platform);
    const enable = async () => log.push((await ensureEnabled()) ? "yes" : "no");
    return (
      <>
        <p>{`${isDisabled ? "off" : "on"}: ${description}`}</p>
        <button type="button" onClick={() => void enable()}>
          Enable
        </button>
      </>
    );
  }
  const screen = await render(
    <SignedIn backend={backend}>
      <Screen />
    </SignedIn>,
  );
  return {
    log,
    enable: () => screen.getByRole("button").click(),
    shows: (text: string) => expect.element(screen.getByText(text)).toBeVisible(),
  };
}

const READY = "on: This browser is ready to receive your selected notifications.";
const BLOCKED = "Notifications are blocked. Allow them in your browser settings to enable this preference.";

test.each<[string, Situation, string, string[]]>([
  ["a platform without push", { supported: false }, "off: This browser does not support web push.", []],
  ["blocked notifications", { permission: "denied" }, `off: ${BLOCKED}`, []],
  ["nothing yet", {}, "on: Enable Web Push to receive", []],
  ["a subscription of the member", { subscribedWith: KEY, status: "mine" }, READY, []],
  [
    "a subscription of a colleague",
    { subscribedWith: KEY, status: "other" },
    "on: Enable Web Push to receive",
    ["register https://push.example/1"],
  ],
  [
    "a subscription for an older server key",
    { subscribedWith: `B${"A".repeat(85)}I`, status: "mine" },
    READY,
    ["unsubscribe https://push.example/1", "subscribe"],
  ],
])("begins with %s", async (_, situation, text, log) => {
  const push = await open(situation);
  await push.shows(text);
  expect(push.log).toEqual(log);
});

test("asks, subscribes and registers once", async () => {
  const push = await open({ permission: "default", answer: "granted", status: "mine" });
  await push.shows("on: Enable Web Push");
  await push.enable();
  await push.shows(READY);
  await push.enable();
  await expect.poll(() => push.log).toEqual(["subscribe", "register https://push.example/1", "yes", "yes"]);
});

test.each<[string, Situation, string, string[]]>([
  [
    "a refused question",
    { permission: "default", answer: "denied" },
    `off: ${BLOCKED} Allow notifications in your browser settings, then try again.`,
    ["no"],
  ],
  [
    "a server that is away",
    { refused: true },
    "on: The server is away. Allow notifications in your browser settings, then try again.",
    ["subscribe", "register https://push.example/1", "unsubscribe https://push.example/1", "no"],
  ],
])("%s leaves nothing behind", async (_, situation, text, log) => {
  const push = await open(situation);
  await push.shows("on: Enable Web Push");
  await push.enable();
  await push.shows(text);
  await expect.poll(() => push.log).toEqual(log);
});

test("a server key of 87 characters has 65 bytes", () => {
  expect(getApplicationServerKey(KEY)).toHaveLength(65);
});
