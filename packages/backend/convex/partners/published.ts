import { fetchWithin } from "@velto/utils/fetch-within";
import type { PartnerAccess } from "./choosePartner";

/** A file as the investor has published it. */
export interface PublishedFile {
  fileName: string;
  contentType: string;
  bytes: ArrayBuffer;
}

const LONGEST_ANSWER = 60_000;

interface Expected {
  /** Begins the sentences that members read, as in "The rate sheet". */
  name: string;
  contentType: string;
  extension: string;
  largest: number;
}

/** Asks a service for the newest file of an investor. */
export async function fetchPublished(
  { address, key }: PartnerAccess,
  investorNmlsId: string,
  { name, contentType, extension, largest }: Expected,
): Promise<PublishedFile> {
  const response = await fetchWithin(LONGEST_ANSWER, `${address}/${encodeURIComponent(investorNmlsId)}`, {
    headers: { authorization: `Bearer ${key}` },
  });
  if (!response.ok) throw new Error(`${name} service answered with status ${response.status}.`);
  const bytes = await response.arrayBuffer();
  if (bytes.byteLength > largest) throw new Error(`${name} is too large.`);
  const [, given = ""] = /filename="([^"]+)"/.exec(response.headers.get("content-disposition") ?? "") ?? [];
  return {
    // The name comes from outside: keep only what is safe in a download's name.
    fileName: given.replace(/[^\w .()-]/g, "").trim() || `${investorNmlsId}.${extension}`,
    contentType: response.headers.get("content-type") ?? contentType,
    bytes,
  };
}
