import { CURVE, openPushMessage } from "@velto/notifications/open-push-message";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { generateVAPIDKeys } from "web-push";
import { api } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";
import { notify } from "./lib/notifications/notify";

const OWN = `${process.env.CONVEX_SITE_URL}/push/`;
const base64url = (bytes: Uint8Array) => Buffer.from(bytes).toString("base64url");

beforeEach(() => {
  vi.useFakeTimers({ now: new Date("2026-03-02T15:00:00Z") });
  const { publicKey, privateKey } = generateVAPIDKeys();
  vi.stubEnv("VAPID_PUBLIC_KEY", publicKey);
  vi.stubEnv("VAPID_PRIVATE_KEY", privateKey);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});

async function makeKeys() {
  const { privateKey, publicKey } = await crypto.subtle.generateKey(CURVE, false, ["deriveBits"]);
  const raw = new Uint8Array(await crypto.subtle.exportKey("raw", publicKey));
  return { privateKey, publicKey: raw, auth: crypto.getRandomValues(new Uint8Array(16)) };
}

test("a program takes what was sealed for it, and the next member finds nothing of the last", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "one", { Nora: "admin", Caleb: "loan_officer" });
  const [nora, caleb] = [company.as("Nora"), company.as("Caleb")];
  vi.stubGlobal("fetch", (url: string, init: RequestInit) => backend.fetch(url.replace(/^http:\/\/[^/]+/, ""), init));
  const keys = await makeKeys();
  const endpoint = `${await nora.query(api.webPushMessages.getAddress, {})}${"k".repeat(43)}`;
  const subscription = { endpoint, auth: base64url(keys.auth), p256dh: base64url(keys.publicKey) };
  await nora.mutation(api.webPushSubscriptions.upsert, { subscription });
  const loan = await company.addLoan();
  const newLead = { kind: "newLead", loanId: loan._id, state: "va", teamIdentifier: "MR", loanNumber: "7" } as const;
  const newSms = { kind: "newSms", conversationId: "1", messageId: "2", senderName: "Ada" } as const;
  const raise = async (payload: typeof newLead | typeof newSms) => {
    const notice = { membershipIds: [company.members.Nora!], payload, subjectId: loan._id };
    await backend.run((ctx) => notify(ctx, notice));
    await backend.finishAllScheduledFunctions(vi.runAllTimers);
    return nora.query(api.webPushMessages.listMine, { endpoint });
  };

  // Texts have no switch among the notification settings: they come and go with the others.
  const switchOn = (enabled: boolean) =>
    nora.mutation(api.notificationSettings.update, { channel: "webPush", kind: "newLead", enabled });
  expect(await raise(newSms)).toEqual([]);
  await switchOn(true);
  const [text] = await raise(newSms);
  expect(JSON.parse(await openPushMessage(text!.body, keys))).toMatchObject({ title: "New message from Ada" });
  await nora.mutation(api.webPushMessages.take, { ids: [text!._id] });
  const [message] = await raise(newLead);
  expect(JSON.parse(await openPushMessage(message!.body, keys))).toEqual({
    title: "New lead in VA",
    body: "A new lead in VA is ready in Velto.",
    tag: `newLead:${loan._id}`,
    url: "/loans/MR-007",
  });
  expect(await caleb.query(api.webPushMessages.listMine, { endpoint })).toEqual([]);
  await caleb.mutation(api.webPushMessages.take, { ids: [message!._id] });
  expect(await nora.query(api.webPushMessages.listMine, { endpoint })).toHaveLength(1);
  await nora.mutation(api.webPushMessages.take, { ids: [message!._id] });
  expect(await raise(newLead)).toHaveLength(1);

  // She also gets notifications of her other company, whichever is open.
  const other = await addOrganization(backend, "two", { Nora: "admin" });
  const on = { channel: "webPush", kind: "newLead", enabled: true } as const;
  await other.as("Nora").mutation(api.notificationSettings.update, on);
  const elsewhere = { membershipIds: [other.members.Nora!], payload: newSms, subjectId: "1" };
  await backend.run((ctx) => notify(ctx, elsewhere));
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  await other.as("Nora").mutation(api.webPushSubscriptions.upsert, { subscription });
  const heard = await other.as("Nora").query(api.webPushMessages.listMine, { endpoint });
  expect(JSON.parse(await openPushMessage(heard.at(-1)!.body, keys))).toMatchObject({
    title: "Company two: New message from Ada",
    organizationId: "two",
  });
  expect(await nora.query(api.organizations.listMine, {})).toMatchObject([{ isOpen: true }, { name: "Company two" }]);

  await caleb.mutation(api.webPushSubscriptions.upsert, { subscription });
  expect(await nora.query(api.webPushSubscriptions.getEndpointStatus, { endpoint })).toBe("other");
  expect(await caleb.query(api.webPushMessages.listMine, { endpoint })).toEqual([]);

  // A backup that is restored elsewhere for a trial doesn't send messages to the real programs.
  vi.stubEnv("CONVEX_SITE_URL", "https://tried.example");
  const outside = vi.fn();
  vi.stubGlobal("fetch", outside);
  await backend.run((ctx) => notify(ctx, { membershipIds: [company.members.Caleb!], payload: newSms }));
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  expect(outside).not.toHaveBeenCalled();
  expect(await caleb.query(api.webPushSubscriptions.getEndpointStatus, { endpoint })).toBe("missing");
});

test.each([
  [`${OWN}${"k".repeat(43)}`, "taken"],
  ["https://updates.push.services.mozilla.com/wpush/v2/x", "taken"],
  [`${OWN}../files/x`, "refused"],
  ["http://169.254.169.254/latest/meta-data", "refused"],
  ["https://10.0.0.7/push", "refused"],
  ["https://fcm.googleapis.com:8443/x", "refused"],
  ["https://fcm.googleapis.com.example.com/x", "refused"],
  ["https://fcm.googleapis.com@127.0.0.1/x", "refused"],
])("a page that wants its messages sent to %s is %s", async (endpoint, expected) => {
  const nora = (await addOrganization(startBackend(), "one", { Nora: "admin" })).as("Nora");
  const keys = await makeKeys();
  const subscription = { endpoint, auth: base64url(keys.auth), p256dh: base64url(keys.publicKey) };
  const outcome = await nora.mutation(api.webPushSubscriptions.upsert, { subscription }).then(
    () => "taken",
    (error: Error) => (error.message.includes("push service isn't supported") ? "refused" : error.message),
  );
  expect(outcome).toBe(expected);
});
