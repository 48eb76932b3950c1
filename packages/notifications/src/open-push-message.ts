/** The keys of a program's push subscription: only with them can its messages be read. */
export interface PushKeys {
  privateKey: CryptoKey;
  /** The public half, as 65 bytes. */
  publicKey: Uint8Array<ArrayBuffer>;
  auth: Uint8Array<ArrayBuffer>;
}

const SALT = 16;
const KEY_LENGTH = SALT + 4;

/** Reads a message that was sealed for a subscription, as RFC 8291 tells. */
export async function openPushMessage(message: ArrayBuffer, keys: PushKeys): Promise<string> {
  const bytes = new Uint8Array(message);
  const salt = bytes.slice(0, SALT);
  const textStart = KEY_LENGTH + 1 + bytes[KEY_LENGTH]!;
  const senderKey = bytes.slice(KEY_LENGTH + 1, textStart);

  const sender = await crypto.subtle.importKey("raw", senderKey, CURVE, false, []);
  const shared = await crypto.subtle.deriveBits({ name: "ECDH", public: sender }, keys.privateKey, 256);
  const secret = await derive(shared, keys.auth, joined(label("WebPush: info"), keys.publicKey, senderKey), 32);
  const contentKey = await derive(secret, salt, label("Content-Encoding: aes128gcm"), 16);
  const nonce = await derive(secret, salt, label("Content-Encoding: nonce"), 12);
  const aes = await crypto.subtle.importKey("raw", contentKey, "AES-GCM", false, ["decrypt"]);
  const padded = new Uint8Array(
    await crypto.subtle.decrypt({ name: "AES-GCM", iv: nonce }, aes, bytes.slice(textStart)),
  );
  // A mark and zeros fill up the text.
  return new TextDecoder().decode(
    padded.slice(
      0,
      padded.findLastIndex((byte) => byte !== 0),
    ),
  );
}

export const CURVE = { name: "ECDH", namedCurve: "P-256" } as const;

const label = (text: string) => new TextEncoder().encode(`${text}\0`);

function joined(...parts: Uint8Array[]): Uint8Array<ArrayBuffer> {
  return new Uint8Array(parts.flatMap((part) => [...part]));
}

async function derive(
  secret: ArrayBuffer,
  salt: Uint8Array<ArrayBuffer>,
  info: Uint8Array<ArrayBuffer>,
  length: number,
): Promise<ArrayBuffer> {
  const key = await crypto.subtle.importKey("raw", secret, "HKDF", false, ["deriveBits"]);
  return crypto.subtle.deriveBits({ name: "HKDF", hash: "SHA-256", salt, info }, key, length * 8);
}
