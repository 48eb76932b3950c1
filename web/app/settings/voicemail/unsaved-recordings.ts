import type { Id } from "@velto/backend/convex/_generated/dataModel";
import { toastManager } from "@velto/ui/components/toast";
import { useEffect, useSyncExternalStore } from "react";
import { delayLeaving } from "@/lib/data/save-before-leaving";
import { useRouter } from "@/lib/navigation/router-context";
import { messageOf, useVoicemailUpload, type VoicemailRecording } from "./use-voicemail-upload";

export interface UnsavedRecording {
  id: string;
  membershipId: Id<"organizationMemberships">;
  recording: Blob;
  purpose: VoicemailRecording;
  /** "left": its page was left while the member spoke. */
  status: "left" | "saving" | "saved" | "failed";
  error?: string | undefined;
  /** Once the file is stored. */
  publicUrl?: string | undefined;
}

// Nobody can say the same thing twice: a recording goes on when its page is left, and waits there if it couldn't be saved.
let recordings: readonly UnsavedRecording[] = [];
const listeners = new Set<() => void>();
let release: (() => void) | undefined;

function set(next: readonly UnsavedRecording[]): void {
  recordings = next;
  // One that has failed was told of, and must keep nobody from signing out.
  if (next.some(({ status }) => status === "saving")) release ??= delayLeaving(() => true);
  else {
    release?.();
    release = undefined;
  }
  for (const listener of listeners) listener();
}

const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

const noticeOf = (id: string) => `recording:${id}`;

function discard(id: string): void {
  toastManager.close(noticeOf(id));
  set(recordings.filter((each) => each.id !== id));
}

const change = (id: string, fields: Partial<UnsavedRecording>) =>
  set(recordings.map((each) => (each.id === id ? { ...each, ...fields } : each)));

const dropSaved = () => set(recordings.filter(({ status }) => status !== "saved"));

const FAILED = {
  inbound: "Couldn't save your greeting. Try again.",
  outbound: "Couldn't save the recording. Try again.",
};

type Taken = Pick<UnsavedRecording, "id" | "recording" | "purpose" | "publicUrl">;

/** The member's recordings that aren't stored yet, the newest first. */
export function useUnsavedRecordings(membershipId: UnsavedRecording["membershipId"]) {
  const upload = useVoicemailUpload();
  const router = useRouter();
  const all = useSyncExternalStore(subscribe, () => recordings);
  useEffect(() => dropSaved, []);

  const put = ({ id, recording, purpose, publicUrl }: Taken, status: UnsavedRecording["status"]) => {
    discard(id);
    set([{ id, membershipId, recording, purpose, publicUrl, status }, ...recordings]);
  };
  const tell = (id: string, type: "warning" | "error", title: string, description: string) => {
    const onClick = () => {
      toastManager.close(noticeOf(id));
      router.push("/settings/voicemail");
    };
    const actionProps = { children: "Open Voicemail", onClick };
    toastManager.add({ id: noticeOf(id), type, title, description, timeout: 0, actionProps });
  };

  const save = async (taken: Taken): Promise<void> => {
    const { id, recording, purpose, publicUrl } = taken;
    put(taken, "saving");
    try {
      await upload(recording, purpose, (address) => change(id, { publicUrl: address }), publicUrl);
      change(id, { status: "saved" });
      if (listeners.size === 0) dropSaved();
    } catch (failure) {
      const error = messageOf(failure, FAILED[purpose.kind]);
      change(id, { status: "failed", error });
      if (listeners.size === 0) tell(id, "error", "Couldn't Save Recording", error);
    }
  };
  /** For what was said until the page was left. */
  const leave = (taken: Taken) => {
    put(taken, "left");
    tell(taken.id, "warning", "Recording Stopped", "Your greeting isn't saved yet.");
  };
  return { recordings: all.filter((each) => each.membershipId === membershipId), save, leave, discard };
}
