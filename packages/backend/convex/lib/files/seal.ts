import { gcm } from "@noble/ciphers/aes.js";
import { bytesToHex, bytesToUtf8, hexToBytes, utf8ToBytes } from "@noble/ciphers/utils.js";
import { hmac } from "@noble/hashes/hmac.js";
import { sha256 } from "@noble/hashes/sha2.js";
import type { Id } from "../../_generated/dataModel";

// Queries and mutations run without the platform's ciphers.

const NONCE_LENGTH = 12;

function key(name: "SEAL_KEY" | "FILE_SIGNING_KEY"): Uint8Array {
  const value = process.env[name];
  if (!value) throw new Error(`The environment variable ${name} is missing.`);
  return hexToBytes(value);
}

/** Encrypts a secret for one organisation; no other one can open it. */
export function seal(text: string, orgId: Id<"organizations">): string {
  const nonce = crypto.getRandomValues(new Uint8Array(NONCE_LENGTH));
  const sealed = gcm(key("SEAL_KEY"), nonce, utf8ToBytes(orgId)).encrypt(utf8ToBytes(text));
  return bytesToHex(nonce) + bytesToHex(sealed);
}

export function unseal(sealed: string, orgId: Id<"organizations">): string {
  const bytes = hexToBytes(sealed);
  const cipher = gcm(key("SEAL_KEY"), bytes.subarray(0, NONCE_LENGTH), utf8ToBytes(orgId));
  return bytesToUtf8(cipher.decrypt(bytes.subarray(NONCE_LENGTH)));
}

/** Proves that an address for a file was made here. */
export function fileSignature(...parts: (string | number)[]): string {
  return bytesToHex(hmac(sha256, key("FILE_SIGNING_KEY"), utf8ToBytes(JSON.stringify(parts))));
}

/** Takes the same time wherever the texts differ. */
export function sameSignature(given: string, expected: string): boolean {
  let difference = given.length ^ expected.length;
  for (let index = 0; index < expected.length; index++)
    difference |= given.charCodeAt(index) ^ expected.charCodeAt(index);
  return difference === 0;
}
