import { api } from "@velto/backend/convex/_generated/api";
import { UPLOADS } from "@velto/definitions/limits";
import { RuleError } from "@velto/utils/rule-error";
import { useAction } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { failureSentence } from "@/lib/data/readable-error";

export type VoicemailRecording = FunctionArgs<typeof api.voicemailUploads.save>["recording"];

/** A file of this size is a header without any sound. */
const HEADER_BYTES = 44;
const AUDIO = "audio/wav";

async function store(recording: Blob, address: string): Promise<string> {
  const request = { method: "PUT", headers: { "content-type": AUDIO }, body: recording };
  const response = await fetch(address, request).catch(() => null);
  if (!response?.ok) throw new RuleError((await response?.text()) || "The recording couldn't be uploaded. Try again.");
  return ((await response.json()) as { url: string }).url;
}

/**
 * Stores a recording and what it is for. `onUploaded` gets the address as soon as the file is uploaded; a retry passes
 * that address and uploads nothing again.
 */
export function useVoicemailUpload() {
  const createUploadToken = useAction(api.voicemailUploads.createUploadToken);
  const save = useAction(api.voicemailUploads.save);
  return async (
    data: Blob,
    recording: VoicemailRecording,
    onUploaded: (publicUrl: string) => void,
    uploadedUrl?: string,
  ): Promise<void> => {
    if (data.type !== AUDIO || data.size <= HEADER_BYTES) {
      throw new RuleError("Couldn't prepare the audio. Please record it again.");
    }
    if (data.size > UPLOADS.voicemail.bytes) {
      throw new RuleError("The recording is too long. Please record a shorter message.");
    }
    let publicUrl = uploadedUrl;
    if (publicUrl === undefined) {
      const { pathname } = await createUploadToken({});
      publicUrl = await store(data, pathname);
      onUploaded(publicUrl);
    }
    await save({ publicUrl, recording });
  };
}

/** What a member reads about a failed save. */
export const messageOf = (error: unknown, otherwise: string): string =>
  error instanceof RuleError ? error.message : failureSentence(error, otherwise);
