import { expect, test } from "vitest";
import { generateRequestDetails } from "web-push";
import { CURVE, openPushMessage } from "./open-push-message";

const base64url = (bytes: Uint8Array) => Buffer.from(bytes).toString("base64url");

test("a program opens what was sealed for its subscription, and nobody else does", async () => {
  const subscribe = async () => {
    const { privateKey, publicKey } = await crypto.subtle.generateKey(CURVE, false, ["deriveBits"]);
    return {
      privateKey,
      publicKey: new Uint8Array(await crypto.subtle.exportKey("raw", publicKey)),
      auth: crypto.getRandomValues(new Uint8Array(16)),
    };
  };
  const [mine, other] = [await subscribe(), await subscribe()];
  const text = "Łucja 👋 called\0";
  const { body } = generateRequestDetails(
    { endpoint: "https://push.example/x", keys: { p256dh: base64url(mine.publicKey), auth: base64url(mine.auth) } },
    text,
  );
  const message = new Uint8Array(body!).buffer;
  expect(await openPushMessage(message, mine)).toBe(text);
  await expect(openPushMessage(message, other)).rejects.toThrow("operation");
});
