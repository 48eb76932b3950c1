import { bytesToHex, utf8ToBytes } from "@noble/ciphers/utils.js";
import { sameSignature } from "../lib/files/seal";

type Body = string | Uint8Array<ArrayBuffer>;

/**
 * Partners sign their reports with a key that only they and we know, in hexadecimal digits in `x-signature`. The
 * platform's own cryptography checks them without blocking: a scanned document has many megabytes.
 */
export async function isSigned(request: Request, body: Body, key: string | undefined): Promise<boolean> {
  if (!key) return false;
  const algorithm = { name: "HMAC", hash: "SHA-256" };
  const secret = await crypto.subtle.importKey("raw", utf8ToBytes(key), algorithm, false, ["sign"]);
  const signed = await crypto.subtle.sign("HMAC", secret, typeof body === "string" ? utf8ToBytes(body) : body);
  return sameSignature(request.headers.get("x-signature") ?? "", bytesToHex(new Uint8Array(signed)));
}
