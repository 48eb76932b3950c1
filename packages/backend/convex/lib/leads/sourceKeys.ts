import { bytesToHex, utf8ToBytes } from "@noble/ciphers/utils.js";
import { sha256 } from "@noble/hashes/sha2.js";

export const keyHash = (key: string): string => bytesToHex(sha256(utf8ToBytes(key)));

export const newKey = (): string => bytesToHex(crypto.getRandomValues(new Uint8Array(24)));
