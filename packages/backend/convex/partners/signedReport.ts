import { bytesToHex, utf8ToBytes } from "@noble/ciphers/utils.js";
import { hmac } from "@noble/hashes/hmac.js";
import { sha256 } from "@noble/hashes/sha2.js";
import { sameSignature } from "../lib/files/seal";

/** Partners sign what they report, in hexadecimal digits in `x-signature`, with the key that only they and we know. */
export function isSigned(request: Request, text: string, key: string | undefined): boolean {
  if (!key) return false;
  const expected = bytesToHex(hmac(sha256, utf8ToBytes(key), utf8ToBytes(text)));
  return sameSignature(request.headers.get("x-signature") ?? "", expected);
}
