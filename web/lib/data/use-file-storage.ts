import { useMutation } from "convex/react";
import type { FunctionReference } from "convex/server";
import { delayLeaving } from "./save-before-leaving";

interface StorageApi {
  generateUploadUrl: FunctionReference<"mutation", "public", Record<string, never>, { key: string; url: string }>;
  syncMetadata: FunctionReference<"mutation", "public", { key: string }, unknown>;
}

/** The file storage has refused the file, with a sentence for the member. */
export class UploadRefused extends Error {
  override name = "UploadRefused";
}

/** Uploads a file to the organisation's storage and returns its key. */
export function useFileStorage({ generateUploadUrl, syncMetadata }: StorageApi): (file: File) => Promise<string> {
  const begin = useMutation(generateUploadUrl);
  const confirm = useMutation(syncMetadata);
  return async (file) => {
    const release = delayLeaving(() => true);
    try {
      const { key, url } = await begin({});
      const response = await fetch(url, { method: "PUT", headers: { "content-type": file.type }, body: file });
      if (!response.ok) throw new UploadRefused(await response.text());
      await confirm({ key });
      return key;
    } finally {
      release();
    }
  };
}
