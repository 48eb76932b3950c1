import { gcm } from "@noble/ciphers/aes.js";
import { bytesToHex, bytesToUtf8, hexToBytes, utf8ToBytes } from "@noble/ciphers/utils.js";
import { hmac } from "@noble/hashes/hmac.js";
import { sha256 } from "@noble/hashes/sha2.js";
import type { Id } from "../../_generated/dataModel";

// Queries and mutations run without the platform's ciphers.

const NONCE_LENGTH = 12;

/** Hex digits: its nonce, then at least the seal of an empty text. */
const SEALED = /^(?:[0-9a-f]{2}){28,}$/;

type KeyName = "SEAL_KEY" | "SEAL_KEY_BEFORE" | "FILE_SIGNING_KEY";

function key(name: KeyName): Uint8Array {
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

/** Until all is sealed anew, some texts need the key that was replaced. */
export function unseal(sealed: string, orgId: Id<"organizations">): string {
  try {
    return open("SEAL_KEY", sealed, orgId);
  } catch (error) {
    if (!process.env.SEAL_KEY_BEFORE) throw error;
    return open("SEAL_KEY_BEFORE", sealed, orgId);
  }
}

/** Nothing for a text that wasn't sealed with the key that was replaced. */
export function sealedAnew(text: string, orgId: Id<"organizations">): string | undefined {
  if (!SEALED.test(text)) return undefined;
  try {
    return seal(open("SEAL_KEY_BEFORE", text, orgId), orgId);
  } catch {
    return undefined;
  }
}

/** Names the replacement of SEAL_KEY that is under way, without telling the keys. */
export function keyChange(): string | undefined {
  if (!process.env.SEAL_KEY_BEFORE) return undefined;
  const names = (["SEAL_KEY_BEFORE", "SEAL_KEY"] as const).map((name) => bytesToHex(sha256(key(name))).slice(0, 8));
  return `sealAnew ${names.join(" ")}`;
}

function open(name: KeyName, sealed: string, orgId: Id<"organizations">): string {
  const bytes = hexToBytes(sealed);
  const cipher = gcm(key(name), bytes.subarray(0, NONCE_LENGTH), utf8ToBytes(orgId));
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
