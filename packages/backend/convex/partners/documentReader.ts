import { fetchWithin } from "@velto/utils/fetch-within";
import { bytesToHex, utf8ToBytes } from "@noble/ciphers/utils.js";
import { hmac } from "@noble/hashes/hmac.js";
import { sha256 } from "@noble/hashes/sha2.js";
import { sameSignature } from "../lib/files/seal";
import { choosePartner, type PartnerAccess } from "./choosePartner";
import type { DocumentReader } from "./documentReading";
import { sampleReader } from "./sampleReader";

const LONGEST_HANDOVER = 60_000;

const client = ({ address, key }: PartnerAccess): DocumentReader => ({
  asksAt: "splitting",
  async read({ runId, fileUrl, callbackUrl }) {
    const response = await fetchWithin(LONGEST_HANDOVER, address, {
      method: "POST",
      headers: { "content-type": "application/json", authorization: `Bearer ${key}` },
      body: JSON.stringify({ fileUrl, runId, callbackUrl }),
    });
    if (!response.ok) throw new Error(`The document reader answered with status ${response.status}.`);
    return "later";
  },
});

/** Whether an answer comes from the reader. It signs run and text with the key that it shares with us. */
export function isSignedByReader(runId: string, body: string, signature: string): boolean {
  const key = process.env.DOCUMENT_READER_KEY;
  if (!key) return false;
  return sameSignature(signature, bytesToHex(hmac(sha256, utf8ToBytes(key), utf8ToBytes(`${runId}.${body}`))));
}

export const documentReader = () =>
  choosePartner({
    settings: "DOCUMENT_READER",
    client,
    standIn: sampleReader,
    missing: "No document reader is connected.",
  });
